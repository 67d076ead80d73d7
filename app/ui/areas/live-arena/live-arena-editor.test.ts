/*
 * Checks which ban or leader is suggested for a draft, and how the Live Arena is put into words,
 * on plain objects without drawing any UI. Two base drafts, one per phase, are varied by spreading
 * single fields over them, so each case shows just what it changes.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { liveArenaDefaults } from '../../../shared/settings/live-arena.ts'
import type { ArenaDraft, LiveLobby } from '../../../shared/snapshot/snapshot.ts'
import { type LiveArenaChoice, suggestLiveArenaChoice } from './live-arena-choice.ts'
import { draftLines, lobbyLine, setupSummary } from './live-arena-words.ts'

/**
 * Slots count from 0 and -1 means that nothing is chosen yet. With the priorities 990, 300, 200 no
 * enemy matches 990, then 300 matches 303 in slot 2. It wins over 206 in slot 1, because the order
 * of priorities counts before the order of slots.
 */
const banning: ArenaDraft = {
  Phase: 3,
  OurTurn: true,
  WeStarted: true,
  EnemyTypeIds: [816, 206, 303, 400, 506],
  OurTypeIds: [10, 20, 30, 40, 50],
  EnemyBannedSlot: -1,
  OurBannedSlot: -1,
  ProposedEnemyBan: -1,
  EnemyLeaderSlot: -1,
  OurLeaderSlot: -1,
}
/**
 * Slot 1 holds champion 20, whose 30% aura would win if it weren't banned. That leaves 30 and 50
 * tied at 24%, and the earlier slot 2 is expected.
 */
const leading = { ...banning, Phase: 4, OurBannedSlot: 1 }
const speed = (amount: number) => [
  { stat: 4, amount, isFlat: false, area: 3, element: null, faction: null, rarity: null },
]
const auras = { 20: speed(30), 30: speed(24), 50: speed(24) }

const choices: Record<string, [draft: ArenaDraft, policy: Partial<typeof liveArenaDefaults>, LiveArenaChoice | null]> =
  {
    'the most feared family, in whatever skin': [
      banning,
      { banPriority: [990, 300, 200] },
      { kind: 'ban', slot: 2, id: 303 },
    ],
    'the first, when none is feared': [banning, {}, { kind: 'ban', slot: 0, id: 816 }],
    'no second ban': [{ ...banning, EnemyBannedSlot: 3 }, {}, null],
    'nobody while a pick is missing': [{ ...banning, EnemyTypeIds: [816, 206, 303, 400, 0] }, {}, null],
    'the fastest leader that is left, the earlier of two': [leading, {}, { kind: 'leader', slot: 2, id: 30 }],
    'the first that is left, without auras': [
      { ...leading, OurBannedSlot: 0 },
      { autoSpeedAura: false },
      { kind: 'leader', slot: 1, id: 20 },
    ],
    'no second leader': [{ ...leading, OurLeaderSlot: 0 }, {}, null],
    'no leader before the ban': [{ ...leading, OurBannedSlot: -1 }, {}, null],
    'nobody while champions are picked': [{ ...banning, Phase: 2 }, {}, null],
  }
for (const [what, [draft, policy, choice]] of Object.entries(choices))
  test(`of a draft is suggested: ${what}`, () => {
    // The fields of a case override the defaults. The auras are passed in each case, so the one
    // without autoSpeedAura shows that the flag, not a lack of data, leads to the first remaining
    // slot.
    assert.deepEqual(suggestLiveArenaChoice({ draft, policy: { ...liveArenaDefaults, ...policy }, auras }), choice)
  })

test('the Live Arena is told in lines', () => {
  const lobby = { HasSchedule: true, WindowOpen: false, ScheduleChangesAtUtc: null, MatchmakingInProgress: true }
  assert.equal(lobbyLine(lobby as LiveLobby), 'Ranked window closed · Matchmaking in progress')
  assert.equal(
    lobbyLine({ ...lobby, HasSchedule: false, MatchmakingInProgress: false } as LiveLobby),
    'Ranked schedule unavailable',
  )
  // A type id of 0 is no pick, so the enemy line falls back to its default text. The banned slot 1
  // is told as 2, since slots are shown counting from 1.
  const draft = { ...leading, EnemyTypeIds: [0], OurTurn: false }
  assert.deepEqual(draftLines(draft, String), [
    'Draft phase 4 · Opponent’s turn',
    'Your picks · 10, 20, 30, 40, 50',
    'Opponent picks · None observed',
    'Ban slots · yours 2, opponent —',
    'Leader slots · yours —, opponent —',
  ])
  // The defaults supply the three roles without champions; the counts of 1 and 0 cover both the
  // singular and the plural wording.
  assert.equal(
    setupSummary({ ...liveArenaDefaults, selectedTags: [100], banPriority: [10], autoSpeedAura: false }),
    '1 tag · 0 assigned across 3 roles · 1 ban · 0 manual leaders',
  )
})
