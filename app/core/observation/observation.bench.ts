import { setTimeout as wait } from 'node:timers/promises'
import { startTestGame } from '../../../simulator/test-game.ts'
import { differenceOf } from '../../shell/delta.ts'
import { engineLeg } from '../engine/engine-leg.ts'
import { watchEventLoop } from '../engine/test-event-loop.ts'
import { ClientTabs } from './client-tabs.ts'
import { readReply } from './fetch-snapshot.ts'
import { ObservationStore } from './observation.ts'
import { quietTick } from './test-observation.ts'

const CLIENTS = 20
const CHAMPIONS = 2048
const OBSERVED_MS = 10_000
const ROUNDS = 30

interface Reply {
  pid: number
  body: string
}

/** Twenty busy game clients, as the core feels them. */
export async function bench() {
  const game = await startTestGame({ clients: CLIENTS, champions: CHAMPIONS })
  Object.assign(process.env, game.env)
  const store = new ObservationStore('none')
  const nothing = () => {}
  const tabs = new ClientTabs({
    store,
    exe: game.env.CORVA_ENGINE_EXE_PATH as string,
    variables: {},
    onRemoved: nothing,
    attachChecks: null,
  })
  for (let client = 1; client <= CLIENTS; client++) tabs.createTab(7000 + client)
  const longestBlock = await observe(store, tabs)
  const memory = process.memoryUsage().rss / 1024 ** 2
  const states = await Promise.all(tabs.list().map(({ pid, port }) => read(pid, port as number, 'state')))
  const rosters = await Promise.all(tabs.list().map(({ pid, port }) => read(pid, port as number, 'roster')))
  const measurements = [
    { name: 'A sample, from its reply to the window, in parses of its body', ratio: costOf(states, store), atMost: 3 },
    { name: 'The same with a full roster', ratio: costOf(rosters, store), atMost: 3 },
    { name: `Longest block of the event loop with ${CLIENTS} clients, in ms`, ratio: longestBlock, atMost: 20 },
    { name: `Core memory with ${CLIENTS} clients, in MB`, ratio: memory, atMost: Number.POSITIVE_INFINITY },
  ]
  tabs.reapAllChildren()
  await game.stop()
  return measurements
}

/** Ticks for a while, with a window that asks every second; answers the longest time that anything had to wait. */
async function observe(store: ObservationStore, tabs: ClientTabs): Promise<number> {
  const tick = quietTick(store, tabs)
  tick.start()
  while ([...store.clients.values()].filter(client => client.result?.ok).length < CLIENTS) await wait(100)
  // A window that has just opened gets everything.
  publish(store)
  const longestBlock = watchEventLoop()
  for (const end = Date.now() + OBSERVED_MS; Date.now() < end; await wait(1000)) publish(store)
  tick.stop()
  return longestBlock()
}

let published: unknown

/** Tells the window what changed, as the bridge does. */
function publish(store: ObservationStore): string {
  const { workspace } = store.workspaceSnapshot('live', null, null) as { workspace: unknown }
  const delta = differenceOf(published, workspace)
  published = workspace
  return JSON.stringify(delta)
}

async function read(pid: number, port: number, leg: string): Promise<Reply> {
  const reply = await engineLeg({ pid, port, leg, timeoutMs: 10_000 })
  if (!reply.ok) throw new Error(reply.message)
  return { pid, body: reply.body }
}

/** Time to check, compare, store and publish the replies, as a multiple of the time to parse them. */
function costOf(replies: Reply[], store: ObservationStore): number {
  let parsing = 0
  let observing = 0
  for (let round = 0; round < ROUNDS; round++) {
    parsing += timeOf(() => {
      for (const { body } of replies) JSON.parse(body)
    })
    observing += timeOf(() => {
      for (const { pid, body } of replies) {
        const client = store.clients.get(pid)
        if (client) store.complete(client, readReply(pid, 200, body))
      }
      publish(store)
    })
  }
  return observing / parsing
}

function timeOf(work: () => void): number {
  const start = performance.now()
  work()
  return performance.now() - start
}
