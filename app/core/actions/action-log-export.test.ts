import assert from 'node:assert/strict'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type TestContext, test } from 'node:test'
import type { ActionRun } from '../../shared/action-runs.ts'
import type { LegResult } from '../../shared/observation.ts'
import { demoSnapshot } from '../observation/demo-fixtures.ts'
import { ObservationStore, type ObservedClient } from '../observation/observation.ts'
import { testRun } from '../runs/test-runs.ts'
import { exportActionLog } from './action-log-export.ts'

const PID = 101
const ACCOUNT = 10_100
const minute = (count: number) => new Date(Date.parse('2026-03-04T10:00:00.000Z') + count * 60_000).toISOString()

function open(t: TestContext, result: LegResult) {
  const downloads = mkdtempSync(join(tmpdir(), 'corva-log-'))
  t.after(() => rmSync(downloads, { recursive: true }))
  const store = new ObservationStore('none')
  store.sync([{ pid: PID, phase: 'attached', error: null }])
  const client = store.clients.get(PID) as ObservedClient
  store.complete(client, result)
  const asked: string[] = []
  return {
    downloads,
    client,
    asked,
    ask: (runs: ActionRun[], accountId: number | null, members: object = {}) =>
      exportActionLog({
        client,
        sessionId: client.sessionId,
        accountId,
        runs,
        version: '1.2.3',
        mode: 'live',
        downloads,
        chooseSavePath: async ({ defaultPath }) => {
          asked.push(defaultPath)
          return defaultPath
        },
        ...members,
      }),
  }
}

test('a log shows the newest runs of the account, on whichever client they ran', async t => {
  const { downloads, ask } = open(t, demoSnapshot(PID, 0, Date.now()))
  const runs = Array.from({ length: 250 }, (_, index) =>
    testRun({ id: `run ${index}`, accountId: ACCOUNT, startedAt: minute(index) }),
  )
  const last = { id: 'last', startedAt: minute(300), finishedAt: minute(301), exitCode: 0, targetKey: 'quest:7' }
  const failure = { action: 'shop-rewards', error: { code: 'X', message: 'y' } } as const
  runs.push(testRun({ accountId: ACCOUNT, status: 'succeeded', ...last, outcome: failure, output: 'one\ntwo\n' }))
  runs.push(testRun({ accountId: 7 }))
  const name = await ask(runs, ACCOUNT)
  assert.match(name ?? '', /^Corvane-logs-\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z\.log$/)
  assert.deepEqual(readdirSync(downloads), [name])
  const text = readFileSync(join(downloads, name as string), 'utf8')
  const [title, , version, account] = text.split('\n')
  assert.deepEqual(
    [title, version, account],
    ['Corvane troubleshooting log', 'Corvane: 1.2.3 (live)', `Account ID: ${ACCOUNT}`],
  )
  const [, listed = ''] = text.split('\n\nAction runs ')
  assert.ok(
    listed.startsWith(`(200 of 251 recorded, newest first)

${minute(300)} shop-rewards [succeeded]
Run last, PID 7001, session session
Finished: ${minute(301)} | Exit code: 0
Target: quest:7
Outcome: {"action":"shop-rewards","error":{"code":"X","message":"y"}}
one
two


${minute(249)} shop-rewards [running]
Run run 249, PID 7001, session session
Finished: none | Exit code: none
(No output recorded.)
`),
  )
})

test('without an account, the runs of the session are listed', async t => {
  const { downloads, client, ask } = open(t, { ok: false, code: 'ENGINE_GONE', message: 'No answer.' })
  const runs = [testRun({ pid: PID, sessionId: client.sessionId, id: 'own' }), testRun({ pid: PID, id: 'earlier' })]
  const text = readFileSync(join(downloads, (await ask(runs, null)) as string), 'utf8')
  assert.match(text, /\nRaid build: unknown\n/)
  assert.match(text, /\nObservation error: ENGINE_GONE: No answer\.\n/)
  assert.match(text, /\(1 of 1 recorded, newest first\)\nAccount identity unavailable\. .*\n\n.*\nRun own,/)
})

test('an account that cannot be read any more keeps its log', async t => {
  const { downloads, ask } = open(t, { ok: false, code: 'ENGINE_GONE', message: 'No answer.' })
  const text = readFileSync(join(downloads, (await ask([testRun({ accountId: ACCOUNT })], ACCOUNT)) as string), 'utf8')
  assert.match(text, /\nAccount ID: 10100\n.*\(1 of 1 recorded, newest first\)\n/s)
})

test('a client that changed is refused before anything is asked', async t => {
  const { asked, ask } = open(t, demoSnapshot(PID, 0, Date.now()))
  const message = 'The selected client changed. Open its Actions log and try again.'
  await assert.rejects(ask([], null), { message })
  await assert.rejects(ask([], ACCOUNT, { sessionId: 'earlier' }), { message })
  await assert.rejects(ask([], ACCOUNT, { client: undefined }), { message })
  assert.deepEqual(asked, [])
})

test('a log that cannot be saved leaves nothing behind', async t => {
  const { downloads, ask } = open(t, demoSnapshot(PID, 0, Date.now()))
  const folder = join(downloads, 'folder')
  mkdirSync(folder)
  await assert.rejects(ask([], ACCOUNT, { chooseSavePath: async () => folder }), {
    message: /^Could not save the log \(E[A-Z]+\)\. Try another location\.$/,
  })
  assert.deepEqual(readdirSync(downloads), ['folder'])
  assert.equal(await ask([], ACCOUNT, { chooseSavePath: async () => null }), null)
})
