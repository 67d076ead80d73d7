import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionRun } from '../../shared/action-runs.ts'
import type { ActionName } from '../../shared/actions.ts'
import { parseChannelControl, parseOutcome } from './action-outcomes.ts'
import type { OperationRecord } from './operation-record.ts'
import { OutputLines, type Reservation } from './output-lines.ts'
import { testRun } from './test-runs.ts'

const error = { code: 'NO_KEYS', message: 'No keys are left.' }
const campaign = {
  state: 'complete',
  battleId: 'b',
  battleResult: 'Victory',
  questId: 1,
  countCollected: 1,
  countRequired: 3,
  stageId: 5,
  energy: 10,
  energyCost: 4,
}
const market = { state: 'settled', revision: '638500000000000000', mystery: 2, ancient: 1, silver: 900 }
const nothingBought = { ...market, mystery: 0, ancient: 0, silver: 0 }
const fight = { difficulty: 3, keysSpent: 1, damage: 50, target: 100, targetMet: false }

const outcomes: [action: ActionName, frame: object, isTaken: boolean][] = [
  ['campaign-daily', { action: 'campaign-daily', result: campaign }, true],
  ['campaign-daily', { action: 'campaign-daily', result: { ...campaign, extra: 1 } }, false],
  ['campaign-daily', { action: 'campaign-daily', result: campaign, extra: 1 }, false],
  ['multibattle-rewards', { action: 'campaign-daily', result: campaign }, true],
  ['multibattle-rewards', { action: 'multibattle-rewards', result: campaign }, false],
  ['grim-forest-daily', { action: 'grim-forest-daily', error }, true],
  ['grim-forest-daily', { action: 'grim-forest-daily', result: campaign }, false],
  ['iron-twins', { action: 'iron-twins', error }, false],
  ['tavern-upgrade', { action: 'tavern-upgrade', error: { ...error, code: 'noKeys' } }, false],
  ['tavern-upgrade', { action: 'tavern-upgrade', error: { ...error, message: '  ' } }, false],
  ['market-shards', { action: 'market-shards', result: market }, true],
  ['market-shards', { action: 'market-shards', result: { ...market, silver: 0 } }, false],
  ['market-shards', { action: 'market-shards', result: { ...market, revision: '3155378976000000000' } }, false],
  ['market-shards', { action: 'market-shards', result: nothingBought }, true],
  ['market-shards', { action: 'market-shards', result: { ...nothingBought, state: 'deferred' } }, false],
  ['demon-lord-daily', { action: 'demon-lord-daily', result: fight }, true],
  ['demon-lord-daily', { action: 'demon-lord-daily', result: { ...fight, cumulativeDamage: 49 } }, false],
  ['demon-lord-daily', { action: 'demon-lord-daily', result: { ...fight, cumulativeDamage: 100 } }, false],
]

for (const [action, frame, isTaken] of outcomes)
  test(`${action} ${isTaken ? 'reports' : 'cannot report'} ${JSON.stringify(frame)}`, () =>
    assert.deepEqual(parseOutcome(`desktop-action: outcome|${JSON.stringify(frame)}`, action), isTaken ? frame : null))

test('a refusal of the channel can come from any action, but only for itself', () => {
  const line = `desktop-action: channel-control|${JSON.stringify({ action: 'iron-twins', error })}`
  assert.deepEqual(parseChannelControl(line, 'iron-twins'), { action: 'iron-twins', error })
  assert.equal(parseChannelControl(line, 'shop-rewards'), null)
})

function listen(members: Partial<ActionRun> = {}, reservation: Reservation | null = null) {
  const run = testRun(members)
  const lines = new OutputLines(run, reservation, () => Date.parse('2026-05-10T12:00:00.000Z'))
  const print = (line: string, from: 'stdout' | 'stderr' = 'stdout') => lines.absorb({ from, text: `${line}\n`, line })
  return { run, lines, print }
}

test('an outcome counts when it was printed once, on standard output', () => {
  const line = `desktop-action: outcome|${JSON.stringify({ action: 'campaign-daily', error })}`
  const { run, lines, print } = listen({ action: 'campaign-daily' })
  print(line, 'stderr')
  assert.equal(lines.outcome, null)
  print(line)
  assert.deepEqual(lines.outcome, { action: 'campaign-daily', error })
  print('desktop-action: outcome|damaged')
  print(line)
  assert.equal(lines.outcome, null)
  assert.equal(run.output.split('\n').length, 5)
})

test('a summary counts from either stream, and what cannot be read or written is shown as it came', () => {
  const { run, print } = listen()
  const deep = `summary|{"kind":"deep","in":${'['.repeat(8000)}${']'.repeat(8000)}}`
  print('summary|{"kind":"arena-fight","battle":{}}', 'stderr')
  print('summary|{"kind":"cut')
  print(deep)
  const at = '2026-05-10T12:00:00.000Z'
  assert.deepEqual(run.summaries, [
    { at, kind: 'arena-fight', battle: {} },
    { at, kind: 'unknown', raw: 'summary|{"kind":"cut' },
    { at, kind: 'unknown', raw: deep },
  ])
})

test('of many summaries the last thousand are kept', () => {
  const { run, print } = listen()
  for (let index = 0; index <= 1000; index++) print(`summary|{"kind":"arena-fight","battle":${index}}`)
  assert.equal(run.summaries?.length, 1000)
  assert.equal(run.summaries?.[0]?.battle, 1)
  for (let index = 0; index < 100; index++) print(`summary|${'x'.repeat(60_000)}`)
  assert.equal(run.summaries?.length, 4, 'none of them makes the journal too long to be written')
})

const reserved = {
  processStartedUtc: '2026-05-10T08:00:00.000Z',
  botSession: 'token',
  periodId: '2026-05-10',
}
const operation = reserved as OperationRecord
const background = { action: 'doom-tower-silver', runId: 'r1', stageId: 12, ...reserved, expected: { keys: 1 } }

const frames: [what: string, members: object, isTaken: boolean][] = [
  ['the reserved one', {}, true],
  ['another stage', { stageId: 13 }, false],
  ['another session', { botSession: 'older' }, false],
  ['a time with more digits', { processStartedUtc: '2026-05-10T08:00:00.0000000Z' }, false],
  ['a forbidden name', { expected: { constructor: 1 } }, false],
  ['eight levels', { expected: [[[[[[[[0]]]]]]]] }, true],
  ['nine levels', { expected: [[[[[[[[[0]]]]]]]]] }, false],
  ['too long a text', { expected: Array(17).fill('x'.repeat(1000)) }, false],
]

for (const [what, members, isTaken] of frames)
  test(`a background run with ${what} ${isTaken ? 'belongs' : 'does not belong'} to the operation`, () => {
    const bound: string[] = []
    const reservation = { operation, bindRun: (runId: string) => bound.push(runId) }
    const { run, print } = listen({ action: 'doom-tower-silver', targetStageId: 12 }, reservation)
    const frame = { ...background, ...members }
    print(`desktop-action: background|${JSON.stringify(frame)}`)
    print(`desktop-action: background|${JSON.stringify({ ...background, runId: 'r2' })}`)
    assert.deepEqual(run.background, isTaken ? frame : { ...background, runId: 'r2' })
    assert.deepEqual(bound, [isTaken ? 'r1' : 'r2'])
  })

test('a background run that the operation refuses leaves the place to a later one', t => {
  t.mock.method(console, 'error', () => {})
  let isRefused = true
  const bindRun = () => {
    if (isRefused) throw new Error('It is bound to another run.')
  }
  const { run, print } = listen({ action: 'doom-tower-silver' }, { operation, bindRun })
  print(`desktop-action: background|${JSON.stringify(background)}`)
  assert.equal(run.background, undefined)
  isRefused = false
  print(`desktop-action: background|${JSON.stringify(background)}`)
  assert.deepEqual(run.background, background)
})

test('of many resolutions the first and the last 64 are kept', () => {
  const { run, print } = listen()
  const resolution = (index: number) => ({
    action: 'iron-twins',
    runId: `r${index}`,
    stageId: null,
    status: 'collected',
    accounting: 'settled',
    cause: null,
  })
  for (let index = 0; index < 65; index++)
    print(`desktop-action: background-resolution|${JSON.stringify(resolution(index))}`)
  assert.deepEqual(run.backgroundResolution, resolution(0))
  assert.equal(run.backgroundResolutions?.length, 64)
  assert.deepEqual(run.backgroundResolutions?.[0], resolution(1))
})

test('gear is counted for the account of the run only', () => {
  const { lines, print } = listen()
  for (const [accountId, count] of [
    [42, 2],
    [7, 5],
    [42, 0],
    [42, 1.5],
    [42, 3],
  ])
    print(`desktop-action: gear-reward|${JSON.stringify({ accountId, count })}`)
  assert.equal(lines.gearRewards, 5)
})

test('the end of a long output is kept, and nothing arrives after the end of the run', () => {
  const { run, print } = listen({ output: 'x'.repeat(64_000) })
  print('last')
  assert.equal(run.output.length, 64_000)
  assert.ok(run.output.endsWith('xlast\n'))
  run.status = 'uncertain'
  print('too late')
  assert.ok(run.output.endsWith('xlast\n'))
})
