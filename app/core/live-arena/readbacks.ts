/*
 * Brings a record up to date with what one sample shows about steps taken earlier: refused steps,
 * inbox claims, quests and rewards. Every entry of the list pairs a function from record to record
 * with the message for a failed save. An entry with nothing to add hands back the very object it
 * was given, so a change can be told by identity, without comparing contents.
 */
import type { ActionRun } from '../../shared/action-runs.ts'
import type { SnapshotState } from '../../shared/snapshot/snapshot.ts'
import type { ArenaFacts } from './live-arena-observation.ts'
import { rankedQuestRows } from './live-arena-quests.ts'
import { reconcileLiveInbox } from './live-arena-refills.ts'
import { liveArenaForeground, liveArenaLobbyReady } from './live-arena-screens.ts'
import { NOT_SAVED } from './live-arena-session.ts'
import { confirmRewards } from './lobby-rewards.ts'
import { creditInLobby } from './quest-credits.ts'
import { releaseRefusedSteps } from './refused-steps.ts'
import { emptyDay, type LiveArenaRecord, withDay } from './session-record.ts'

interface ReadbackFacts {
  state: SnapshotState
  facts: ArenaFacts
  now: number
  runs: readonly ActionRun[]
}

interface Readback {
  /** The same record when the sample says nothing new. */
  read: (record: LiveArenaRecord, facts: ReadbackFacts) => LiveArenaRecord
  /** The cause when the record could not be saved. */
  failure: string
}

/** What a sample says of the steps that were taken before it. */
export const readbacks: Readback[] = [
  {
    read: (record, { facts, runs }) => releaseRefusedSteps(record, facts, runs),
    failure: NOT_SAVED,
  },
  { read: settleClaims, failure: 'Live Arena inbox readback could not be saved.' },
  { read: creditQuests, failure: 'Live Arena quest readback could not be saved.' },
  { read: settleRewards, failure: 'Live Arena reward readback could not be saved.' },
]

/** A settled claim names the day on which it ended. */
function settleClaims(record: LiveArenaRecord, { facts, now, runs }: ReadbackFacts): LiveArenaRecord {
  const { inbox: known = [] } = record
  // The default array is the one passed in, so a record without an inbox can also come back
  // unchanged. The comparison is by identity: an equal copy would count as a change.
  const inbox = reconcileLiveInbox(known, facts, now, runs)
  return inbox === known ? record : withDay({ ...record, inbox }, facts.dayKey, record.days[facts.dayKey] ?? emptyDay)
}

function creditQuests(record: LiveArenaRecord, { state, facts }: ReadbackFacts): LiveArenaRecord {
  const { LiveLobby: lobby } = state.Arena ?? {}
  const { client, usage, dayKey, observedAtMs, tokens } = facts
  // Without client or usage there is no start time or battle count to compare with the stored
  // readback.
  if (!client || !usage || lobby?.TestRunActive || !isInLobby(state)) return record
  return creditInLobby(record, {
    dayKey,
    startedUtc: client.startedUtc,
    tokens,
    battles: usage.fights,
    victories: usage.fights - usage.losses,
    quests: rankedQuestRows(state, observedAtMs),
  })
}

function settleRewards(record: LiveArenaRecord, { state, facts }: ReadbackFacts): LiveArenaRecord {
  const rewards = state.Arena?.LiveLobby?.Rewards
  return rewards && isInLobby(state) ? confirmRewards(record, rewards, facts) : record
}

function isInLobby(state: SnapshotState): boolean {
  return liveArenaLobbyReady(state) && !liveArenaForeground(state)
}
