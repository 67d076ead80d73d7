import { setTimeout as wait } from 'node:timers/promises'
import { startTestGame, type TestGameOptions } from '../../../simulator/test-game.ts'
import type { AccountIdentity } from '../../shared/observation.ts'
import { ClientBindings } from '../observation/client-binding.ts'
import { ClientTabs } from '../observation/client-tabs.ts'
import { ObservationStore, type ObservedClient } from '../observation/observation.ts'
import { quietTick } from '../observation/test-observation.ts'

const nothing = () => {}

/** A simulated game whose clients have been observed, for tests of what asks their observers. */
export async function observeTestGame(options: TestGameOptions = {}, now = Date.now) {
  const game = await startTestGame(options)
  Object.assign(process.env, game.env)
  const exe = game.env.CORVA_ENGINE_EXE_PATH as string
  const store = new ObservationStore('none', { now })
  const tabs = new ClientTabs({
    store,
    exe,
    variables: {},
    onRemoved: nothing,
    attachChecks: null,
  })
  const tick = quietTick(store, tabs)
  for (let number = 1; number <= (options.clients ?? 1); number++) tabs.createTab(7000 + number)
  while (tabs.list().some(tab => tab.phase === 'spawning')) await wait(5)

  const client = (pid = 7001) => store.clients.get(pid) as ObservedClient
  return {
    game,
    exe,
    store,
    client,
    bindings: new ClientBindings(store.clients),
    /** Reads every client anew. */
    async observe() {
      tick.observeAll()
      while ([...store.clients.values()].some(one => one.inFlight)) await wait(5)
    },
    identity: (pid = 7001): AccountIdentity => ({ pid, sessionId: client(pid).sessionId, accountId: 63_000 + pid }),
    /** What the observers were asked for under this name, as far as the log has it. */
    asked: (leg: string) => game.log().filter(line => line.event === 'request' && line.leg === leg),
    async stop() {
      tabs.reapAllChildren()
      await game.stop()
    },
  }
}
