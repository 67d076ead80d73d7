import assert from 'node:assert/strict'
import test from 'node:test'
import type { LiveArenaPolicy } from '../../shared/settings/live-arena.ts'
import { type DraftFacts, selectHeroes, validTeamSelections } from './draft-selection.ts'
import { firstPick, hero, policy } from './test-live-arena.ts'

const role = (championIds: number[]) => ({ id: 'support', name: 'Support', championIds })
const support = { roles: [role([9, 2, 3])], slotRoles: Array(5).fill('support') }
const ours = [1, 2, 3, 4, 5].map(id => hero(id))
const theirs = [6, 7, 8, 9, 10].map(id => hero(id))
const bans: Partial<DraftFacts> = { phase: 'ban', selfPicks: ours, opponentPicks: theirs, legalCandidates: theirs }
const leaders: Partial<DraftFacts> = {
  ...bans,
  phase: 'leader',
  legalCandidates: ours.slice(1),
  opponentBan: 1,
  selfBan: 6,
}
/** The family of 90 makes a team faster in every battle. */
const fast = [hero(1), hero(2), hero(3, { typeId: 90 }), hero(4), hero(5, { typeId: 91, power: 9 })]

const choices: [
  what: string,
  chosen: number[] | null,
  draft: Partial<DraftFacts>,
  policy?: Partial<LiveArenaPolicy>,
][] = [
  ['the strongest by rank', [1], {}],
  ['the first of the role that is offered', [2], {}, support],
  [
    'the next of the role in gold, where the opponent has the family',
    [3],
    { tier: 'gold', opponentPicks: [hero(2)] },
    support,
  ],
  ['the same family again in silver', [2], { opponentPicks: [hero(2)] }, support],
  [
    'two of different families in gold',
    [1, 3],
    {
      tier: 'gold',
      requiredCount: 2,
      legalCandidates: [hero(1), hero(2, { typeId: 11 }), hero(3)].map((one, powerRank) => ({ ...one, powerRank })),
    },
  ],
  [
    'champions with the chosen mark before stronger ones',
    [3],
    {
      legalCandidates: [hero(1, { power: 9, marker: 101 }), hero(2, { power: 8 }), hero(3, { power: 7, marker: 100 })],
    },
    { selectedTags: [100] },
  ],
  [
    'an unmarked champion only by its role',
    [3],
    { legalCandidates: [hero(1, { power: 9, marker: 0 }), hero(2, { power: 8 }), hero(3, { power: 7, marker: 0 })] },
    { selectedTags: [100], roles: [role([3])], slotRoles: [] },
  ],
  [
    'nobody where only unknown power could decide',
    null,
    { requiredCount: 2, legalCandidates: [3, 2, 1].map(id => hero(id)) },
  ],
  [
    'everybody where nothing is left to decide',
    [1, 2],
    { requiredCount: 2, legalCandidates: [2, 1].map(id => hero(id)) },
  ],
  ['fewer than asked for when there are no more', [1], { requiredCount: 2, legalCandidates: [hero(1)] }],
  [
    'the most feared family, in any ascension',
    [8],
    {
      ...bans,
      opponentPicks: theirs.map(one => ({ ...one, typeId: one.typeId + 1 })),
      legalCandidates: theirs.map(one => ({ ...one, typeId: one.typeId + 1 })),
    },
    { banPriority: [120, 80, 60] },
  ],
  ['the first opposing pick that can be banned', [7], { ...bans, legalCandidates: theirs.slice(1) }],
  ['no ban when none is offered', [], { ...bans, legalCandidates: [] }],
  [
    'the stronger of two fast leaders',
    [5],
    { ...leaders, selfPicks: fast, legalCandidates: fast },
    { leaderPriority: [4] },
  ],
  ['the other one when it was banned', [3], { ...leaders, selfPicks: fast, legalCandidates: fast, opponentBan: 5 }],
  ['the preferred leader without speed auras', [4], leaders, { leaderPriority: [1, 4] }],
  [
    'the preferred leader when speed auras do not count',
    [4],
    { ...leaders, selfPicks: fast, legalCandidates: fast },
    { autoSpeedAura: false, leaderPriority: [4] },
  ],
  ['the earliest survivor otherwise', [2], leaders],
]
for (const [what, chosen, draft, changes] of choices)
  test(`chooses ${what}`, () =>
    assert.deepEqual(selectHeroes({ ...firstPick, ...draft }, { ...policy, ...changes }), chosen))

const impossible: Record<string, Partial<DraftFacts>> = {
  'a family twice in gold': { tier: 'gold', selfPicks: [hero(2)], opponentPicks: [hero(3, { typeId: 21 })] },
  'a ban while picks are made': { selfPicks: ours, opponentBan: 1 },
  'a ban phase with four picks': { ...bans, opponentPicks: theirs.slice(1) },
  'a ban of our own': { ...bans, selfBan: 1 },
  'a leader before the bans': { ...bans, selfLeader: 2 },
  'a banned leader': { ...leaders, selfLeader: 1 },
  'leaders while a ban is missing': { ...leaders, selfBan: null },
}
for (const [what, draft] of Object.entries(impossible))
  test(`${what} cannot be`, () => assert.equal(validTeamSelections({ ...firstPick, ...draft }), false))

test('a draft can go on', () => {
  for (const draft of [{}, bans, { ...bans, selfBan: 7 }, leaders, { ...leaders, selfLeader: 2 }])
    assert.equal(validTeamSelections({ ...firstPick, ...draft }), true)
})
