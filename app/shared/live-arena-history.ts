import { INT32_MAX, type Infer, integerIn, list, nullable, oneOf, record, rule, where } from './shape.ts'
import { DAY_MS } from './time.ts'

/** The daily quests that a ranked match moves on. */
export const FINISH_QUEST = 5_365_008
export const WIN_QUEST = 5_369_002

/** One of these quests on one day: `deadline` is the midnight that ends it. */
export const rankedQuest = record({
  prototypeId: oneOf(FINISH_QUEST, WIN_QUEST),
  questId: integerIn(1, INT32_MAX),
  deadline: where(integerIn(1), 'a UTC midnight', deadline => deadline % DAY_MS === 0),
})

export const rankedQuests = list(rankedQuest, { max: 2, distinct: quest => quest.prototypeId })

export type RankedQuest = Infer<typeof rankedQuest>

const playerName = nullable(
  rule<string>('a name', name => typeof name === 'string' && name.trim() !== '' && name.length <= 100),
)

const draftTeam = where(
  record({
    playerName,
    clanName: playerName,
    /** The kinds of champions, in the order in which they were picked. */
    championIds: list(integerIn(1, INT32_MAX), { max: 5 }),
    bannedSlot: nullable(integerIn(0)),
  }),
  'a team with its own ban',
  ({ championIds, bannedSlot }) => bannedSlot === null || bannedSlot < championIds.length,
)

export const draftHistory = record({ player: draftTeam, opponent: draftTeam })

export type DraftTeam = Infer<typeof draftTeam>
export type DraftHistory = Infer<typeof draftHistory>

export type MatchOutcome = 'win' | 'loss'

/** One ranked match that was fought to its end. */
export interface LiveArenaHistoryEntry {
  matchId: string
  /** The UTC day on which it began. */
  dayKey: string
  /** Null where no result was kept. */
  outcome: MatchOutcome | null
  observedAt: string | null
  draft?: DraftHistory
  /** The quests that the game moved on for it. */
  questCredits?: RankedQuest[]
}
