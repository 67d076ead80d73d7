import {
  ENGINE_API_VERSION,
  type RosterHeroObservation,
  type SnapshotEnvelope,
  type SnapshotState,
} from '../../shared/snapshot/snapshot.ts'
import { stamp } from '../../shared/time.ts'
import { demoAccount } from './demo-fixtures/account.ts'
import { demoCapabilities } from './demo-fixtures/capabilities.ts'
import { demoQuests } from './demo-fixtures/quests.ts'
import { demoArena, demoViews } from './demo-fixtures/screens.ts'
import type { TabState } from './observation.ts'

type DemoResult = { ok: true; snapshot: SnapshotEnvelope }

/** The sample client whose process memory cannot be read. */
const BLOCKED_PID = 103

/** When the samples were first asked for; some of their times run from here. */
export const demoStartedAt = Date.now()

export function demoTabs(): TabState[] {
  return [101, 102, BLOCKED_PID, 104, 105].map(pid => ({ pid, phase: 'attached', error: null }))
}

/** What the client shows on the given pass; a new sample each time, which belongs to the caller. */
export function demoSnapshot(pid: number, tick: number, now = Date.now()): DemoResult {
  const snapshot: SnapshotEnvelope = {
    ok: true,
    engine_api_version: ENGINE_API_VERSION,
    reader_version: 'fixture',
    pid,
    captured_utc: stamp(now),
    action_gate: {
      status: 'unavailable',
      code: 'ACTION_GATE_UNAVAILABLE',
      message: 'Observation prototype. Actions are not enabled.',
      capabilities: [],
      flaps: [],
    },
    state: demoState(pid, tick, now),
  }
  return { ok: true, snapshot }
}

/** The first sample with the roster added, which the ordinary pass never carries. */
export function demoRosterSnapshot(pid: number): DemoResult {
  const result = demoSnapshot(pid, 0)
  const { state } = result.snapshot
  if (!state.Account) return result
  const heroes = demoHeroes(pid)
  state.Roster = { AccountId: state.Account.AccountId, HeroCount: heroes.length, Heroes: heroes }
  state.RosterError = null
  state.Capabilities = demoCapabilities(state)
  return result
}

function demoState(pid: number, tick: number, now: number): SnapshotState {
  const blocked = pid === BLOCKED_PID
  const views = demoViews(pid, tick)
  const state: SnapshotState = {
    Pid: pid,
    StartedUtc: '2026-11-12T00:00:00Z',
    ImagePath: 'DEMO/Raid.exe',
    ProductVersion: 'fixture',
    Foreground: pid === 101,
    Minimized: false,
    WindowVisible: true,
    QueryLimitedAllowed: true,
    ReadMemoryAllowed: !blocked,
    Status: blocked ? 'access-unavailable' : 'candidate-state-validated',
    Detail: blocked ? 'Fixture access failure. No live process was read.' : 'Sample data only. No game connected.',
    GameAssemblySha256: null,
    AnchorCandidates: blocked ? 0 : 1,
    ValidRoots: blocked ? 0 : 1,
    Account: blocked ? null : demoAccount(pid, tick, now, demoStartedAt),
    Arena: blocked ? null : demoArena(views.Views),
    ...demoQuests(pid, now),
    RosterError: 'Roster was not requested for this snapshot.',
    Roster: null,
    ...views,
    Capabilities: [],
    Modules: [],
  }
  return { ...state, Capabilities: demoCapabilities(state) }
}

/** Ember owns two champions of one type; one of Vale's is in training. */
function demoHeroes(pid: number): RosterHeroObservation[] {
  const heroes = [10101, 20201, 30301, 40401].map((TypeId, index) => ({
    Id: pid * 100 + index + 1,
    TypeId,
    Grade: 6,
    Level: 60,
    Locked: index === 0,
    InStorage: false,
    InBathhouse: pid === 105 && index === 3,
    Marker: [100, 101, 200, 300][index] ?? 0,
  }))
  const twin = heroes.slice(0, pid === 104 ? 1 : 0).map(hero => ({ ...hero, Id: pid * 100 + 5 }))
  return [...heroes, ...twin]
}
