import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionRun } from '../../../shared/action-runs.ts'
import {
  type ClassicArenaHistoryRow,
  type ClassicArenaPolicy,
  classicArenaDefaults,
} from '../../../shared/settings/classic-arena.ts'
import { dailyPolicyDefaults } from '../../../shared/settings/daily-policy.ts'
import { type TagArenaSettings, tagArenaDefaults } from '../../../shared/settings/tag-arena.ts'
import type { ArenaInboxItem, ArenaOpponent } from '../../../shared/snapshot/snapshot.ts'
import { HOUR_MS, stamp } from '../../../shared/time.ts'
import { testRun } from '../../runs/test-runs.ts'
import { factsOf, NOON } from '../test-facts.ts'
import { evaluateArenaTask } from './classic-arena.ts'
import { evaluateTagArenaTask } from './tag-team-arena.ts'

type Told = NonNullable<Parameters<typeof factsOf>[0]>

const rules: ClassicArenaPolicy = {
  ...classicArenaDefaults,
  maxOpponentTeamPower: 90_000,
  avoidChampionIds: [1230],
  skipAfterLoss: true,
  opponentSkipHours: 24,
  useExpiringInboxRefills: false,
  additionalInboxRefillsPerDay: 0,
}

function classic({ sample, policies, ...told }: Told = {}) {
  const daily = { ...dailyPolicyDefaults, arenaFarmingEnabled: true }
  return evaluateArenaTask(
    factsOf({ ...told, sample: { Arena: null, ...sample }, policies: { daily, classicArena: rules, ...policies } }),
  )
}

const opponent = (Id: number, parts: Partial<ArenaOpponent> = {}) => ({
  Id,
  TeamPower: 90_000,
  Status: 0,
  HeroTypeIds: [10],
  ...parts,
})

const board = (...Opponents: object[]) => ({ Arena: { Classic: { Tag: false, Opponents, FreeRefresh: null } } })

const lostTo = (opponentId: number, hoursAgo: number): ClassicArenaHistoryRow => {
  const finishedAt = stamp(NOON - hoursAgo * HOUR_MS)
  return { battleId: `${opponentId}`, accountId: 10_400, opponentId, result: 'loss', startedAt: finishedAt, finishedAt }
}

const boards: [what: string, told: Told, target: number | undefined][] = [
  ['equally strong', { sample: board(opponent(7), opponent(5)) }, 5],
  ['too strong', { sample: board(opponent(7, { TeamPower: 90_001 })) }, undefined],
  ['with an ascended champion to avoid', { sample: board(opponent(7, { HeroTypeIds: [1236] })) }, undefined],
  ['fought already', { sample: board(opponent(7, { Status: 1 })) }, undefined],
  ['lost to within a day', { sample: board(opponent(7)), arenaHistory: [lostTo(7, 23.9)] }, undefined],
  ['lost to a day ago', { sample: board(opponent(7)), arenaHistory: [lostTo(7, 24)] }, 7],
  [
    'with an unknown result',
    { sample: board(opponent(5), opponent(7)), holdKeys: new Set(['classic-arena-farm:opponent:5']) },
    7,
  ],
]

for (const [what, told, target] of boards)
  test(`opponents ${what}: ${target ?? 'none'} is fought`, () => {
    const row = classic(told)
    assert.equal(row?.state, 'ready')
    assert.equal(row?.targetOpponentId, target)
    assert.equal(row?.targetKey, target && `classic-arena:opponent:${target}`)
  })

test('the Classic Arena goes on while there are tokens, or refills that may be taken', () => {
  const tokens = (ClassicTokens: number | null) => ({ sample: { 'Account.ClassicTokens': ClassicTokens } })
  const refills = { classicArena: { ...rules, useExpiringInboxRefills: true } }
  assert.equal(classic(tokens(3))?.targetKey, 'classic-arena-farm')
  assert.equal(classic(tokens(3))?.brief, 'tokens: 3')
  assert.match(classic(tokens(null))?.cause ?? '', /^the Classic Arena token balance is not read/)
  assert.equal(classic(tokens(0))?.waitingForResources, true)
  assert.equal(classic({ ...tokens(0), policies: refills })?.state, 'ready')
  assert.equal(classic({ ...tokens(0), policies: refills })?.brief, 'next: look for a token refill')
  assert.equal(classic({ policies: { classicArena: null } })?.state, 'refused')
  assert.equal(classic({ policies: { daily: dailyPolicyDefaults } }), null)
})

const refill = (hoursLeft: number): ArenaInboxItem => ({
  ItemId: 1,
  ResourceTypeId: 6,
  Tokens: 5,
  ExpiresUtc: stamp(NOON + hoursLeft * HOUR_MS),
})

const lostSeries = testRun({
  action: 'tag-arena-farm',
  summaries: [{ at: '', kind: 'tag-arena-series', series: { result: 'loss' } }],
})

const plain: Partial<TagArenaSettings> = { useExpiringInboxRefills: false }

const series: [
  what: string,
  tokens: number | null,
  rules: Partial<TagArenaSettings>,
  told: { items?: ArenaInboxItem[] | null; runs?: ActionRun[] },
  state: string,
  says: RegExp,
][] = [
  ['tokens', 2, {}, {}, 'ready', /^2 Tag Arena tokens/],
  ['unread tokens', null, {}, {}, 'refused', /never an empty stock/],
  ['a lost series', 2, {}, { runs: [lostSeries] }, 'ready', /^2/],
  ['a lost series that ends it', 2, { stopAfterLoss: true }, { runs: [lostSeries] }, 'complete', /stopAfterLoss/],
  ['a refill that keeps', 0, {}, { items: [refill(30)] }, 'complete', /^No Tag Arena tokens or eligible/],
  ['a refill that expires', 0, {}, { items: [refill(20)] }, 'ready', /^No Tag Arena tokens. Check/],
  ['an unread inbox', 0, {}, { items: null }, 'ready', /^No Tag Arena tokens. Check/],
  ['gems to spend', 0, { maxGemRefillsPerReset: 2 }, {}, 'ready', /^No Tag Arena tokens. Check/],
  ['no allowed refill', 0, plain, { items: [refill(20)] }, 'complete', /^0 Tag Arena tokens cannot fund/],
]

for (const [what, tokens, parts, { items = [], runs = [] }, state, says] of series)
  test(`the Tag Team Arena with ${what}: ${state}`, () => {
    const inbox = { AsOfUtc: null, Error: items ? null : 'unread', Items: items }
    const row = evaluateTagArenaTask(
      factsOf({
        sample: { 'Account.TagTokens': tokens, 'Account.ArenaInbox': inbox },
        policies: { tagArena: { ...tagArenaDefaults, enabled: true, ...parts } },
        runs: { all: runs, session: runs, client: runs },
      }),
    )
    assert.equal(row?.state, state)
    assert.match(row?.progress ?? row?.cause ?? '', says)
  })
