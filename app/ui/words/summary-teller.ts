import type { SummaryEvent } from '../../shared/action-runs.ts'
import type { ChampionNameTable } from '../../shared/champions.ts'
import { fits, having, type Members, nullable, optional, type RecordOf, type Shape } from '../../shared/shape.ts'

/** Tells one summary in a sentence, or null when it lacks what the sentence needs. */
export type SummaryTeller = (summary: SummaryEvent, names: ChampionNameTable | null | undefined) => string | null

/** Summaries are not checked on their way: each sentence names the members that it reads. */
export function teller<const M extends Members>(
  members: M,
  tell: (facts: RecordOf<M>, names: ChampionNameTable | null | undefined) => string,
): SummaryTeller {
  const shape = having(members)
  return (summary, names) => (fits(shape, summary) ? tell(summary, names) : null)
}

/** A member that the engine may leave out or send as null. */
export function maybe<T>(shape: Shape<T>) {
  return optional(nullable(shape))
}
