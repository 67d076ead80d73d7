import type { LiveLobbyReward } from '../../shared/snapshot/snapshot.ts'
import { PATIENCE_MS } from './live-arena-observation.ts'
import { type LiveArenaRecord, MAX_RESERVATIONS, type RewardReservation } from './session-record.ts'

/** The rewards that a lobby offers. */
interface OfferedRewards {
  dayKey: string
  observedAtMs: number
  rewards: LiveLobbyReward[]
}

/** Whether the reward was asked for today, and may still be on its way or shown by mistake. */
export function isReserved(
  record: LiveArenaRecord | null,
  reward: LiveLobbyReward,
  { dayKey, observedAtMs }: OfferedRewards,
) {
  return Boolean(record?.rewards?.some(row => isOf(row, reward) && row.dayKey === dayKey && !isOver(row, observedAtMs)))
}

/** The same record when it was asked for already. */
export function withReward(record: LiveArenaRecord, reservation: RewardReservation): LiveArenaRecord {
  const { kind: Kind, id: Id, dayKey, observedAtMs } = reservation
  if (isReserved(record, { Kind, Id }, { dayKey, observedAtMs, rewards: [] })) return record
  const rewards = (record.rewards ?? []).filter(row => !isOver(row, observedAtMs))
  return rewards.length < MAX_RESERVATIONS ? { ...record, rewards: [...rewards, reservation] } : record
}

/** What the lobby no longer offers was collected. The same record when nothing is new. */
export function confirmRewards(record: LiveArenaRecord, offer: OfferedRewards): LiveArenaRecord {
  const { dayKey, observedAtMs, rewards: offered } = offer
  const known = record.rewards ?? []
  const rewards = known
    .filter(row => row.observedAtMs >= observedAtMs || (row.dayKey === dayKey && !isOver(row, observedAtMs)))
    .map(row => {
      const isCollected = row.confirmedAtMs === undefined && row.observedAtMs < observedAtMs
      return isCollected && !offered.some(reward => isOf(row, reward)) ? { ...row, confirmedAtMs: observedAtMs } : row
    })
  const isNew = rewards.length < known.length || rewards.some((row, index) => row !== known[index])
  return isNew ? { ...record, rewards } : record
}

function isOf({ kind, id }: RewardReservation, { Kind, Id }: LiveLobbyReward): boolean {
  return kind === Kind && id === Id
}

/** A collected reward that is offered for longer than a moment is there anew. */
function isOver({ confirmedAtMs }: RewardReservation, now: number): boolean {
  return confirmedAtMs !== undefined && now - confirmedAtMs >= PATIENCE_MS
}
