import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ActionManager } from '../actions/actions.ts'
import { squads } from '../actions/test-actions.ts'
import * as demo from '../observation/demo-fixtures.ts'
import { ObservationStore, type ObservedClient } from '../observation/observation.ts'
import { openSettingsStores } from '../settings/stores.ts'
import { DailyRoutineCoordinator } from './daily-routine.ts'

/** Ember, as sample data shows it, with a fresh profile. */
export function openDemoRoutine() {
  const profile = mkdtempSync(join(tmpdir(), 'corva-routine-'))
  const store = new ObservationStore('none')
  store.sync(demo.demoTabs())
  const client = store.begin(104) as ObservedClient
  store.complete(client, demo.demoSnapshot(104, 0))
  const durablePath = (name: string) => join(profile, name)
  const settings = openSettingsStores(durablePath)
  const common = { demo: true, profile, durablePath, exe: 'none', store, settings, squads, liveArena: null }
  const actions = new ActionManager({ ...common, requestHoldRead: null })
  const routine = new DailyRoutineCoordinator({ ...common, actions })
  return {
    settings,
    store,
    client,
    actions,
    routine,
    identity: { pid: 104, sessionId: client.sessionId, accountId: 10_400 },
    stop() {
      settings.dailyPolicy.close()
      rmSync(profile, { recursive: true })
    },
  }
}
