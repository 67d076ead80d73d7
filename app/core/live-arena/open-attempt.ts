import type { ActionRun } from '../../shared/action-runs.ts'
import type { Why } from '../../shared/routine.ts'
import type { LiveMatch } from '../../shared/snapshot/snapshot.ts'
import { endInLobby } from './journey-ends.ts'
import type { LiveArenaJourney } from './live-arena-journey.ts'
import { type ArenaFacts, PATIENCE_MS } from './live-arena-observation.ts'
import { wasRefused } from './refused-runs.ts'
import type { LiveArenaRecord } from './session-record.ts'

interface AttemptFacts {
  record: LiveArenaRecord
  journey: LiveArenaJourney
  facts: ArenaFacts
  match: LiveMatch | null
  runs: readonly ActionRun[]
  /** For so long the lobby has been idle with the attempt open. */
  idleMs: number
}

/** What an idle lobby makes of a match that was begun and has no result. */
interface AttemptEnd {
  /** The record without the match; null while nothing proves its end. */
  ended: LiveArenaRecord | null
  cause: Why
  /** The same sample may decide what comes next. */
  goesOn?: true
}

const awaited: Why = [
  'Awaiting evidence for the earlier Live Arena attempt.',
  'Live Arena: waits for its match to show',
]

export function endAttempt(attempt: AttemptFacts): AttemptEnd {
  const { record, facts, journey, idleMs } = attempt
  const ended = endInLobby(record, facts)
  if (isUnspent(attempt) && wasSearchRefused(attempt))
    return { ended, cause: 'Raid refused the ranked search before starting.', goesOn: true }
  if (isUnspent(attempt) && wasSearchCancelled(attempt))
    return {
      ended,
      cause: ['Raid confirmed the ranked search ended without spending a token.', 'Live Arena: its search has ended'],
    }
  // Its result was dismissed already, or nothing more will come.
  const isOver = journey.finishReserved || idleMs >= PATIENCE_MS
  return isOver ? { ended, cause: awaited, goesOn: true } : { ended: null, cause: awaited }
}

/** The lobby is the one in which the search began: no token spent, no battle counted. */
function isUnspent({ facts, journey }: AttemptFacts): boolean {
  const { dayKey, matchId, startTokens, liveBinding, observedAtMs } = journey
  return (
    matchId === null &&
    dayKey === facts.dayKey &&
    startTokens === facts.tokens &&
    liveBinding?.startBattles === facts.usage?.fights &&
    facts.observedAtMs !== observedAtMs
  )
}

function wasSearchRefused(attempt: AttemptFacts): boolean {
  const { journey, facts, runs } = attempt
  const { accountId, client, observedAtMs: before } = facts
  const { startTokens, observedAtMs: since } = journey
  const key = `find-opponent:-1::${startTokens}`
  return (
    !wasSearching(attempt) && client !== null && wasRefused(runs, { accountId, pid: client.pid, key, since, before })
  )
}

function wasSearchCancelled(attempt: AttemptFacts): boolean {
  const { journey, record, match } = attempt
  const { queueRevision } = journey.liveBinding ?? {}
  const pending = record.days[journey.dayKey]?.lobby?.pending
  if (!wasSearching(attempt)) return pending?.kind === 'cancel-win-streak'
  const hasEnded = match?.SearchResult === 2 || match?.SearchResult === 3
  return hasEnded && queueRevision != null && (match?.MatchmakingRevision ?? 0) > queueRevision
}

/** The game has shown something of the search. */
function wasSearching({ journey: { liveBinding }, facts }: AttemptFacts): boolean {
  const { queueRevision, previousAssignment = null } = liveBinding ?? {}
  return queueRevision != null || facts.assignedMatchId !== previousAssignment
}
