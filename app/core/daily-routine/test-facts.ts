import type { ActionName } from '../../shared/actions.ts'
import { dailyPolicyDefaults } from '../../shared/settings/daily-policy.ts'
import { demonLordDefaults } from '../../shared/settings/demon-lord.ts'
import { liveArenaDefaults } from '../../shared/settings/live-arena.ts'
import type { SnapshotAccount, SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { demoSnapshot } from '../observation/demo-fixtures.ts'
import { type Changes, changed, view } from '../observation/snapshot-rules/cases.ts'
import { DEFAULT_RUN_ORDER } from '../settings/run-order-store.ts'
import { type LookMemory, type RoutineFacts, readSample, type TaskTry } from './routine-facts.ts'
import type { RoutinePolicies } from './routine-policies.ts'
import { readyTask } from './routine-tasks.ts'
import { taskKey } from './task-key.ts'
import { newTry } from './task-tries.ts'

export const NOON = Date.parse('2026-11-13T12:00:00Z')

/** Every area is off. */
const policies: RoutinePolicies = {
  runOrder: { order: [...DEFAULT_RUN_ORDER], enabled: {} },
  daily: dailyPolicyDefaults,
  campaignTeamHold: null,
  classicArena: null,
  cursedCity: null,
  demonLord: demonLordDefaults,
  doomTower: null,
  dungeons: null,
  factionWars: null,
  forge: null,
  grimForest: null,
  ironTwins: null,
  liveArena: liveArenaDefaults,
  tagArena: null,
  claimsAdvancedQuests: false,
  areArenaRulesBroken: false,
  failures: {},
}

interface Told extends Partial<Omit<RoutineFacts, 'policies' | 'memory'>> {
  policies?: Partial<RoutinePolicies>
  memory?: Partial<LookMemory>
  /** Tasks that were tried a moment ago. */
  tried?: ActionName[]
  /** What the sample shows differently; the names of `changed`. */
  sample?: Changes
  /** Amounts by the type of the resource; null was not read. Others stay as they are. */
  balances?: Record<number, number | null>
}

/** Ember stands in the Bastion at noon, and nothing is known but what is told. */
export function factsOf(told: Told = {}): RoutineFacts {
  const { sample, balances = {}, policies: saved, now = NOON, memory, tried = [], ...others } = told
  const base = demoSnapshot(104, 0, now).snapshot
  const shown = { Views: [view('VillageContext'), view('VillageHUDContext')], ViewsError: null, ...sample }
  const snapshot = changed(base, shown) as SnapshotEnvelope
  const account = snapshot.state.Account as SnapshotAccount
  account.ResourceBalances = [
    ...account.ResourceBalances.filter(({ ResourceTypeId }) => !(ResourceTypeId in balances)),
    ...Object.entries(balances).map(([type, Amount]) => ({ ResourceTypeId: Number(type), Name: null, Amount })),
  ]
  const tries = new Map<string, TaskTry>()
  const facts: RoutineFacts = {
    ...readSample(snapshot, now),
    policies: { ...policies, ...saved },
    records: {
      cursedCityCredit: false,
      cryptFinish: false,
      dungeonFinish: false,
      potion: null,
      forge: null,
      secretRooms: null,
      sundayRefill: false,
    },
    runs: { all: [], session: [], client: [] },
    holds: [],
    holdKeys: new Set(),
    background: null,
    arenaHistory: [],
    demonLordHeld: false,
    cursedCityReady: false,
    liveArena: null,
    previewLiveArena: () => null,
    awaitsSearch: false,
    time: now,
    seenTime: now,
    mayBePaid: () => false,
    memory: { tries, screenSince: now, inLobbyAt: 0, battleSince: 0, ...memory },
    isByHand: false,
    squadGearBlock: () => null,
    ...others,
  }
  for (const task of tried.map(action => readyTask(action, {}))) tries.set(taskKey(task, facts), newTry(task, facts))
  return facts
}
