/*
 * Takes steps back out of the record when wasRefused proves from the runs that they changed
 * nothing. The journey, the collected rewards and the lobby of the day are tested in turn, each by
 * the beginning of its target key and the instant from which a run may count. A part that releases
 * nothing keeps its identity, and this decides whether a new record is built.
 */
import type { ActionRun } from '../../shared/action-runs.ts'
import type { LiveArenaJourney, PendingAction } from './live-arena-journey.ts'
import type { LobbyCheckpoint } from './live-arena-lobby.ts'
import { turnKey } from './live-arena-match.ts'
import type { ArenaFacts } from './live-arena-observation.ts'
import { wasRefused } from './refused-runs.ts'
import { type LiveArenaRecord, withDay } from './session-record.ts'

type Refusal = (key: string, since: number | undefined) => boolean

/**
 * Gives back every step whose run provably changed nothing, so that it may be taken again. A search is given back in the
 * lobby, and a refill by what the inbox shows. The same record when there is none.
 */
export function releaseRefusedSteps(
  record: LiveArenaRecord,
  { accountId, client, observedAtMs, dayKey }: ArenaFacts,
  runs: readonly ActionRun[],
): LiveArenaRecord {
  if (!client || runs.length === 0) return record
  // A step without a known instant gets an empty window: a run would have to start at or after
  // observedAtMs and finish before it. Such a step is therefore never released.
  const isRefused: Refusal = (key, since = observedAtMs) =>
    wasRefused(runs, { accountId, pid: client.pid, key, since, before: observedAtMs })

  const journey = record.journey && releaseMatchStep(record.journey, isRefused)
  // The colon that closes the key keeps a kind from matching a longer one that begins alike.
  const rewards = record.rewards?.filter(
    ({ startedUtc, confirmedAtMs, id, kind, observedAtMs: since }) =>
      startedUtc !== client.startedUtc ||
      confirmedAtMs !== undefined ||
      !isRefused(`collect-reward:${id}:${kind}:`, since),
  )
  // The filter builds a new array even when it drops nothing, so rewards are compared by length.
  const isSame = journey === record.journey && rewards?.length === record.rewards?.length
  const released = isSame ? record : { ...record, journey, ...(rewards && { rewards }) }
  // Read from released, not record, so that withDay keeps the changes to journey and rewards.
  const ledger = released.days[dayKey]
  const lobby = ledger?.lobby && releaseInvitation(ledger.lobby, isRefused)
  return ledger && lobby !== ledger.lobby ? withDay(released, dayKey, { ...ledger, lobby }) : released
}

function releaseMatchStep(journey: LiveArenaJourney, isRefused: Refusal): LiveArenaJourney {
  const { pending, finishReserved, finishReservedAtMs } = journey
  // Returns at once, so a refused pending step has to wait for a later call.
  if (finishReserved && isRefused('finish', finishReservedAtMs)) return { ...journey, finishReserved: false }
  const isMatchStep = pending && pending.kind !== 'find-opponent'
  return isMatchStep && isRefused(`${pending.kind}:`, pending.issuedAtMs) ? withoutPending(journey, pending) : journey
}

/** The turn of the step is open again. */
export function withoutPending(journey: LiveArenaJourney, { kind, turnId }: PendingAction): LiveArenaJourney {
  const turns = journey.turns.filter(turn => turn !== turnKey(kind, turnId))
  // The request for auto is remembered outside turns as well, so both marks must go.
  return { ...journey, pending: null, turns, ...(kind === 'enable-auto' && { autoRequested: false }) }
}

const stepsOfInvitation = {
  'check-win-streak-dont-show-again': 'win-streak-check:',
  'cancel-win-streak': 'win-streak-cancel:',
}

function releaseInvitation(lobby: LobbyCheckpoint, isRefused: Refusal): LobbyCheckpoint {
  // Any other kind, or no pending step, finds no entry, and the lobby stays the same object.
  const step = stepsOfInvitation[lobby.pending?.kind as keyof typeof stepsOfInvitation]
  return step && isRefused(step, lobby.observedAtMs) ? { ...lobby, pending: null } : lobby
}
