import { draftHistory, type RankedQuest, rankedQuests } from '../../shared/live-arena-history.ts'
import { fits, having, type Infer, integerIn, oneOf, optional, record, rule, where } from '../../shared/shape.ts'
import { instantOf, utcDay } from '../../shared/time.ts'
import type { LiveArenaJourney } from './live-arena-journey.ts'
import { pendingRankedQuestCredits } from './live-arena-quests.ts'

const count = integerIn(0)

/** What a lobby must show so that the quests in it were moved on by this match, and by no later one. */
const questReadback = where(
  record({
    startedUtc: rule<string>('a time', value => !Number.isNaN(instantOf(value as string))),
    tokens: count,
    battles: count,
    victories: count,
    baselines: rankedQuests,
  }),
  'the readback of a match',
  ({ battles, victories, baselines }) => victories <= battles && baselines.length > 0,
)

export const matchResult = having({
  outcome: oneOf('win', 'loss'),
  observedAtMs: integerIn(0, 8_640_000_000_000_000),
  draft: optional(draftHistory),
  questCredits: optional(rankedQuests),
  questReadback: optional(questReadback),
})

export type QuestReadback = Infer<typeof questReadback>
export type MatchResult = Infer<typeof matchResult>

/** A quest ends with the day on which its match began. */
export function isOfDay({ baselines }: QuestReadback, day: string): boolean {
  return baselines.every(quest => utcDay(quest.deadline - 1) === day)
}

/** What is kept of a match that was settled, with the quests that it has moved on so far. */
export function resultOf(journey: LiveArenaJourney, questCredits: RankedQuest[] = []): MatchResult {
  const readback = questReadbackFor(journey, questCredits)
  return {
    outcome: journey.outcome ?? 'loss',
    observedAtMs: journey.observedAtMs,
    ...(journey.draftHistory && { draft: journey.draftHistory }),
    ...(questCredits.length > 0 && { questCredits }),
    ...(readback && { questReadback: readback }),
  }
}

/** Null when no quest is owed any more, or nobody could tell. */
function questReadbackFor(journey: LiveArenaJourney, confirmed: RankedQuest[]): QuestReadback | null {
  const { liveBinding: binding, outcome, startTokens, dayKey } = journey
  const { startBattles = null, startVictories = null } = binding ?? {}
  if (!binding || startBattles === null || startVictories === null) return null
  const readback = {
    startedUtc: binding.startedUtc,
    tokens: startTokens - 1,
    battles: startBattles + 1,
    victories: startVictories + (outcome === 'win' ? 1 : 0),
    baselines: pendingRankedQuestCredits(binding.advancedQuests ?? [], outcome, confirmed),
  }
  return fits(questReadback, readback) && isOfDay(readback, dayKey) ? readback : null
}
