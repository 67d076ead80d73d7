import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestGameOptions } from '../../../simulator/test-game.ts'
import { accountOf } from '../../shared/snapshot/reading.ts'
import { ActionManager } from '../actions/actions.ts'
import { squads, startTestActions } from '../actions/test-actions.ts'
import * as demo from '../observation/demo-fixtures.ts'
import { ObservationStore, type ObservedClient } from '../observation/observation.ts'
import { until } from '../runs/test-runs.ts'
import { openSettingsStores } from '../settings/stores.ts'
import { DailyRoutineCoordinator, type DailyRoutineOptions } from './daily-routine.ts'

/** Ember, as sample data shows it, with a fresh profile. */
export function openDemoRoutine() {
  const profile = mkdtempSync(join(tmpdir(), 'corva-routine-'))
  const store = new ObservationStore('none')
  store.sync(demo.demoTabs())
  const client = store.begin(104) as ObservedClient
  const { snapshot } = demo.demoSnapshot(104, 0)
  store.complete(client, { ok: true, snapshot })
  const durablePath = (name: string) => join(profile, name)
  const settings = openSettingsStores(durablePath)
  const common = { demo: true, profile, durablePath, exe: 'none', store, settings, squads, liveArena: null }
  const actions = new ActionManager({ ...common, requestHoldRead: null })
  const routine = new DailyRoutineCoordinator({ ...common, actions, readCursedCityStatus: null })
  return {
    settings,
    store,
    client,
    snapshot,
    actions,
    routine,
    identity: { pid: 104, sessionId: client.sessionId, accountId: 10_400 },
    stop() {
      settings.dailyPolicy.close()
      rmSync(profile, { recursive: true })
    },
  }
}

/** The routine over a simulated game. Everything is off at first. */
export async function startTestRoutine(game: TestGameOptions = {}, options: Partial<DailyRoutineOptions> = {}) {
  const test = await startTestActions(game)
  const { store, settings, manager: actions, client, identity, clock } = test
  const routine = new DailyRoutineCoordinator({
    demo: false,
    store,
    actions,
    settings,
    squads,
    liveArena: null,
    readCursedCityStatus: null,
    now: clock.now,
    ...options,
  })
  actions.routine = routine
  /** Reads the clients anew, and lets the routine look at them. */
  async function look(): Promise<void> {
    await test.observe()
    for (const one of store.clients.values()) {
      routine.observeClient(one)
      routine.chain(accountOf(one.result)?.AccountId as number)
    }
  }
  return {
    ...test,
    routine,
    look,
    status: (pid = 7001) => routine.status(identity(pid)),
    events: (pid = 7001) => client(pid).events.map(({ message }) => message),
    /** Looks again and again, as the core does. */
    lookUntil: (holds: () => unknown) => until(holds, look),
  }
}
