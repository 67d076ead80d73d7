import type { LiveLobbyReward } from '../../shared/snapshot/snapshot.ts'
import { type ArenaFacts, PATIENCE_MS } from './live-arena-observation.ts'
import { type LiveArenaRecord, MAX_RESERVATIONS, type RewardReservation } from './session-record.ts'

type SampleTime = Pick<ArenaFacts, 'dayKey' | 'observedAtMs' | 'ageOf'>

/** Whether the reward was asked for today, and may still be on its way or shown by mistake. */
export function isReserved(
  record: LiveArenaRecord | null,
  reward: LiveLobbyReward,
  { dayKey, ageOf }: SampleTime,
): boolean {
  return Boolean(record?.rewards?.some(row => isOf(row, reward) && row.dayKey === dayKey && !isOver(row, ageOf)))
}

/** The same record when it was asked for already. */
export function withReward(
  record: LiveArenaRecord,
  { Kind: kind, Id: id }: LiveLobbyReward,
  facts: SampleTime & Pick<ArenaFacts, 'client'>,
): LiveArenaRecord {
  const { client, dayKey, observedAtMs, ageOf } = facts
  if (!client || isReserved(record, { Kind: kind, Id: id }, facts)) return record
  const rewards = (record.rewards ?? []).filter(row => !isOver(row, ageOf))
  const reservation = { dayKey, startedUtc: client.startedUtc, kind, id, observedAtMs }
  return rewards.length < MAX_RESERVATIONS ? { ...record, rewards: [...rewards, reservation] } : record
}

/** What the lobby no longer offers was collected. The same record when nothing is new. */
export function confirmRewards(
  record: LiveArenaRecord,
  offered: LiveLobbyReward[],
  { dayKey, observedAtMs, ageOf }: SampleTime,
): LiveArenaRecord {
  const known = record.rewards ?? []
  const rewards = known
    .filter(row => row.observedAtMs === observedAtMs || (row.dayKey === dayKey && !isOver(row, ageOf)))
    .map(row => {
      const isCollected = row.confirmedAtMs === undefined && row.observedAtMs !== observedAtMs
      return isCollected && !offered.some(reward => isOf(row, reward)) ? { ...row, confirmedAtMs: observedAtMs } : row
    })
  const isNew = rewards.length < known.length || rewards.some((row, index) => row !== known[index])
  return isNew ? { ...record, rewards } : record
}

function isOf({ kind, id }: RewardReservation, { Kind, Id }: LiveLobbyReward): boolean {
  return kind === Kind && id === Id
}

/** A collected reward that is offered for longer than a moment is there anew. */
function isOver({ confirmedAtMs }: RewardReservation, ageOf: ArenaFacts['ageOf']): boolean {
  return confirmedAtMs !== undefined && ageOf(confirmedAtMs) >= PATIENCE_MS
}
