import assert from 'node:assert/strict'
import { globSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import type { RunStatus } from '../../shared/action-runs.ts'
import { MINUTE_MS } from '../../shared/time.ts'
import type { ObservedClient } from '../observation/observation.ts'
import { view } from '../observation/snapshot-rules/cases.ts'
import { testRun } from '../runs/test-runs.ts'
import { type DialogRecord, decideDialog, unknownDialogs } from './dialog-recovery.ts'
import { factsOf, NOON } from './test-facts.ts'

const NEWS = 'NewFeatureDialogContext'

interface Earlier {
  /** How the last way back ended; null when it was refused at once. */
  status: RunStatus | null
  fruitless?: number
  instance?: string | null
}

function decide(earlier?: Earlier, screens: string[] = ['VillageContext']) {
  const { state } = factsOf({ sample: { Views: [...screens, NEWS].map(name => view(name)) } })
  const run = testRun({ id: 'last', action: 'return-bastion', status: earlier?.status ?? 'failed' })
  const record: DialogRecord | null = earlier
    ? {
        sessionId: 'session',
        contexts: NEWS,
        instance: earlier.instance === undefined ? `1:${NEWS}` : earlier.instance,
        attempt: { at: NOON, runId: earlier.status && run.id, fruitless: earlier.fruitless ?? 0 },
      }
    : null
  const records = new Map(record && [[NEWS, record]])
  return decideDialog({ contexts: [NEWS], sessionId: 'session', state, records, runs: [run] })
}

const cases: [what: string, decision: ReturnType<typeof decide>, tryAt: number | null][] = [
  ['is new is left at once', decide(), 0],
  ['stays after a way back that succeeded is left alone', decide({ status: 'succeeded' }), null],
  ['opens again after one waits a minute', decide({ status: 'succeeded', instance: null }), NOON + MINUTE_MS],
  ['met a refused start waits a minute', decide({ status: null }), NOON + MINUTE_MS],
  ['met a third refusal waits four', decide({ status: 'not-executed', fruitless: 2 }), NOON + 4 * MINUTE_MS],
  ['covers the result of a battle is left alone', decide(undefined, ['BattleFinishArenaDialogContext']), null],
]

for (const [what, { tryAt }, expected] of cases)
  test(`an unknown dialog that ${what}`, () => assert.equal(tryAt, expected))

test('a screen that the routine names anywhere is no unknown dialog', () => {
  const folder = import.meta.dirname
  const files = globSync('**/*.ts', { cwd: folder }).filter(file => !/\.test\.ts$/.test(file))
  const code = files.map(file => readFileSync(join(folder, file), 'utf8')).join()
  const named = [...new Set(Array.from(code.matchAll(/'(\w+Context)'/g), ([, name]) => name as string))]
  assert.ok(named.length > 20)
  const { snapshot } = factsOf({ sample: { Views: [...named, NEWS].map(name => view(name)) } })
  const client = { pid: 104, phase: 'attached', sessionId: 'session', result: { ok: true, snapshot } } as ObservedClient
  assert.deepEqual(unknownDialogs(client, NOON), [NEWS])
})
