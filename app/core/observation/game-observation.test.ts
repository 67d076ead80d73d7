import assert from 'node:assert/strict'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { after, afterEach, mock, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import type { Departure } from '../../../simulator/scenario.ts'
import { startTestGame } from '../../../simulator/test-game.ts'
import type { AccountIdentity } from '../../shared/observation.ts'
import { accountOf } from '../../shared/snapshot/reading.ts'
import type { AppWindow, Sender, WarningBox } from '../../shell/platform.ts'
import type { After } from '../engine/after.ts'
import { ClientBindings } from './client-binding.ts'
import { ClientScan } from './client-scan.ts'
import { ClientTabs } from './client-tabs.ts'
import { ClientTermination } from './client-termination.ts'
import { ObservationStore } from './observation.ts'
import { parseReadyLine } from './observer.ts'
import { listRaidPids, parseListing } from './process-listing.ts'
import { observationRequests } from './requests.ts'
import { quietTick } from './test-observation.ts'

const nothing = () => {}
mock.method(console, 'log', nothing)
mock.method(console, 'error', nothing)

const game = await startTestGame({ clients: 2 })
Object.assign(process.env, game.env)
after(game.stop)

/** Timers that run out when told. */
function manualTimers() {
  const pending = new Set<{ delay: number; run: () => void }>()
  const after: After = (delay, run) => {
    const timer = { delay, run }
    pending.add(timer)
    return () => pending.delete(timer)
  }
  const fire = (delay: number) => {
    const timer = [...pending].find(one => one.delay === delay) ?? assert.fail(`No timer of ${delay} ms is set.`)
    pending.delete(timer)
    timer.run()
  }
  return { after, fire, delays: () => [...pending].map(timer => timer.delay) }
}

async function until(holds: () => boolean): Promise<void> {
  for (const deadline = Date.now() + 60_000; !holds(); await wait(5)) assert.ok(Date.now() < deadline, String(holds))
}

interface Observation {
  exe?: string
  /** What the operator answers to every question. */
  answer?: () => number | Promise<number>
}

/** All of the observation, over the simulated game. */
function observe({ exe = game.env.CORVA_ENGINE_EXE_PATH as string, answer = () => 0 }: Observation = {}) {
  const timers = manualTimers()
  const scanTimers = manualTimers()
  const store = new ObservationStore('none')
  const tabs = new ClientTabs({
    store,
    exe,
    variables: { CORVA_CURSED_CITY_ROOT: '/cities' },
    onRemoved: nothing,
    attachChecks: null,
    after: timers.after,
  })
  const scan = new ClientScan({ tabs, attachChecks: null, after: scanTimers.after })
  const questions: WarningBox[] = []
  const termination = new ClientTermination({
    store,
    tabs,
    exe,
    available: true,
    bindings: new ClientBindings(store.clients),
    showWarning: async (_window, box) => {
      questions.push(box)
      return answer()
    },
  })
  const requests = observationRequests({
    mode: 'live',
    store,
    tabs,
    scan,
    recordsFailure: () => null,
    tick: { keepStepWithWindow() {} },
    termination,
    championCatalog: async () => null,
    openFolder: async () => '',
  })
  const tick = quietTick(store, tabs)
  /** Runs the next scan, which was due after the given delay. */
  const rescan = async (delay = 2000) => {
    scanTimers.fire(delay)
    await until(() => scanTimers.delays().length === 1)
  }
  running.push(tabs)
  return { store, tabs, scan, tick, requests, timers, rescan, questions }
}

const running: ClientTabs[] = []
afterEach(() => {
  for (const tabs of running.splice(0)) tabs.reapAllChildren()
})

test('running games are found, observed and dropped when two listings lack them', async () => {
  const { scan, tick, requests, rescan } = observe()
  const listed = () => requests.getTabs().tabs.map(({ pid, phase }) => `${pid} ${phase}`)
  scan.start()
  await until(() => listed().join() === '7001 attached,7002 attached')
  assert.ok(!requests.getClientState(7001).ok)
  tick.observeAll()
  await until(() => requests.getClientState(7001).ok && requests.getClientState(7002).ok)
  const { version } = requests.getObservationSnapshot(null)
  assert.deepEqual(requests.getObservationSnapshot(version), { version, changed: false })

  await rescan()
  await rescan()
  game.change({ clients: { 7002: null } })
  await rescan(5000)
  assert.equal(listed().length, 2)
  game.change({ answers: { tasklist: { complains: 'Access denied.', exit: 1 } } })
  await rescan()
  assert.match(requests.getTabs().scanError ?? '', /^client scan failed: .*Access denied\./s)
  assert.equal(listed().length, 2)
  game.change({ answers: null })
  await rescan()
  assert.deepEqual(listed(), ['7001 attached'])
  assert.equal(requests.getTabs().scanError, null)
  scan.stop()
  game.change({ clients: { 7002: { account: 70_002 } } })
})

test('a new observer takes over when one ends', async () => {
  const { tabs, tick, store, timers } = observe()
  tabs.createTab(7001)
  const tab = tabs.get(7001)
  await until(() => tab?.phase === 'attached')
  tick.observeAll()
  await until(() => store.clients.get(7001)?.result?.ok === true)
  tab?.child?.kill()
  await until(() => tab?.phase === 'detached')
  assert.equal(store.clients.get(7001)?.result, null)
  timers.fire(2000)
  await until(() => tab?.phase === 'attached')
  const start = game.log().findLast(line => line.event === 'start' && line.name === 'observe')
  assert.deepEqual([start?.pid, start?.variables?.CORVA_CURSED_CITY_ROOT], [7001, '/cities'])
})

const exited = (exit: string) => ({
  code: 'ENGINE_SPAWN_EXIT',
  message: `Engine for PID 7001 exited with code ${exit}; treating this spawn as failed and re-entering the spawn loop.`,
})
const notReady = {
  code: 'ENGINE_SPAWN_NO_READY_LINE',
  message:
    'Engine for PID 7001 did not announce a parseable "HOST_READY <port>" line on stdout; treating this spawn as failed.',
}
const floods = join(mkdtempSync(join(tmpdir(), 'corvane-observer-')), 'engine')
writeFileSync(floods, '#!/bin/sh\nprintf %02000d 0\nexec sleep 5\n', { mode: 0o755 })
after(() => rmSync(dirname(floods), { recursive: true }))
const failures: { name: string; departure?: Departure; exe?: string; error: object }[] = [
  { name: 'ends before its ready line', departure: { exit: 3 }, error: exited('3') },
  { name: 'announces port 0', departure: { prints: 'HOST_READY 0' }, error: notReady },
  { name: 'never ends its first line', exe: floods, error: notReady },
  { name: 'announces nothing in time', departure: { never: true }, error: notReady },
  { name: 'does not exist', exe: '/none/engine', error: exited('ENOENT (spawn failed: spawn /none/engine ENOENT)') },
]
for (const { name, departure = null, exe, error } of failures) {
  test(`an engine that ${name} is started again after 2, 4 and 8 seconds`, async () => {
    game.change({ clients: { 7001: { answers: { observe: departure } } } })
    const { tabs, requests, timers } = observe({ exe })
    tabs.createTab(7001)
    for (const delay of [2000, 4000, 8000]) {
      if (departure?.never) timers.fire(15_000)
      await until(() => requests.getTabs().tabs[0]?.phase === 'error')
      assert.deepEqual(requests.getTabs().tabs, [{ pid: 7001, phase: 'error', error }])
      timers.fire(delay)
      assert.equal(requests.getTabs().tabs[0]?.phase, 'spawning')
    }
    game.change({ clients: { 7001: { answers: null } } })
  })
}

function identityOf(store: ObservationStore, pid: number): AccountIdentity {
  const { sessionId, result } = store.clients.get(pid) ?? assert.fail()
  return { pid, sessionId, accountId: accountOf(result)?.AccountId as number }
}

test('a game client is ended only when the operator says so, and is gone at once', async () => {
  const window = { destroyed: false } as AppWindow
  const request = { pid: 7002, sessionId: 'none', accountId: 70_002 }
  const cautious = observe({ answer: () => 0 })
  const determined = observe({ answer: () => 1 })
  for (const { tabs, tick, store, requests, questions } of [cautious, determined]) {
    tabs.createTab(7002)
    await assert.rejects(requests.terminateRaidClient({ window } as Sender, request), /DAILY_POLICY_CLIENT_UNKNOWN/)
    await until(() => tabs.get(7002)?.phase === 'attached')
    tick.observeAll()
    await until(() => store.clients.get(7002)?.result?.ok === true)
    await requests.terminateRaidClient({ window } as Sender, identityOf(store, 7002))
    assert.equal(questions[0]?.message, 'Kill the Raid client for Account 2?')
  }
  assert.equal(cautious.requests.getObservation().clients.length, 1)
  assert.deepEqual(determined.requests.getObservation().clients, [])
  assert.deepEqual(determined.requests.getTabs().tabs, [])
  const listing = await listRaidPids()
  assert.deepEqual(listing, { ok: true, pids: [7001] })
})

test('a game that was started anew while the operator was asked is left alone', async () => {
  const sender = { window: { destroyed: false } } as Sender
  const startedUtc = () => {
    const result = store.clients.get(7001)?.result
    return result?.ok ? result.snapshot.state.StartedUtc : null
  }
  const restartGame = async () => {
    await requests.terminateRaidClient(sender, request)
    game.change({ clients: { 7001: { startedUtc: '2026-11-24T22:05:00Z' } } })
    tick.observeAll()
    await until(() => startedUtc() === '2026-11-24T22:05:00Z')
    return 1
  }
  const { tabs, tick, store, requests, questions } = observe({ answer: restartGame })
  tabs.createTab(7001)
  await until(() => tabs.get(7001)?.phase === 'attached')
  tick.observeAll()
  await until(() => startedUtc() !== null)
  const request = identityOf(store, 7001)
  await assert.rejects(requests.terminateRaidClient(sender, request), {
    message: 'The Raid client changed while confirming. Open its account details again.',
  })
  assert.equal(questions.length, 1)
  assert.ok(tabs.get(7001))
})

test('quitting leaves no observer behind, ready or not', async () => {
  const { tabs } = observe()
  tabs.createTab(7001)
  await until(() => tabs.get(7001)?.phase === 'attached')
  game.change({ clients: { 7003: { account: 70_001, answers: { observe: { never: true } } } } })
  tabs.createTab(7003)
  await until(() => game.log().some(line => line.event === 'start' && line.pid === 7003))
  tabs.reapAllChildren()
  await until(() => {
    const observers = game.log().filter(line => line.name === 'observe')
    return observers.length === 2 * observers.filter(line => line.event === 'end').length
  })
})

test('a process listing that hangs is a failed listing', async () => {
  game.change({ answers: { tasklist: { never: true } } })
  assert.equal((await listRaidPids(100)).ok, false)
  game.change({ answers: null })
})

test('only lines of the game count in a listing, and only a whole ready line in an observer', () => {
  const listing = '"Raid.exe","12","Console"\r\n"RAID.EXE","13"\n"Raider.exe","14"\nINFO: "Raid.exe","15"\n'
  assert.deepEqual(parseListing(listing), [12, 13])
  const lines = [' HOST_READY 08080\r', 'HOST_READY 65536', 'HOST_READY  80', 'HOST_READY 80 now', 'READY 80', '']
  assert.deepEqual(lines.map(parseReadyLine), [8080, null, null, null, null, null])
})
