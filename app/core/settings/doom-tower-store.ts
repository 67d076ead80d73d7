import { difficulty, HARD, NORMAL } from '../../shared/settings/difficulty.ts'
import { type DoomTowerPolicy, doomTowerDefaults, doomTowerPolicy } from '../../shared/settings/doom-tower.ts'
import { fits, integerIn } from '../../shared/shape.ts'
import { HOUR_MS, instantOf, lastMidnight, utcDay } from '../../shared/time.ts'
import { EngineLedger } from './engine-ledger.ts'
import { PublishedPolicyStore } from './published-policy-store.ts'
import { validator } from './validator.ts'

const REFUSAL = 'Invalid Doom Tower policy.'
const HARD_FIRST = [HARD, NORMAL]
const ROOM_LOCK_MS = 48 * HOUR_MS
const stageId = integerIn(1)

/** What the engine remembers of secret rooms. */
interface RoomLedger {
  days: { utcDay: string; stageId: number; difficulty: number }[]
  attempts?: { atUtc: string }[] | null
  rooms: { stageId: number; defeats: number; latchedUtc: string | null }[]
}

export interface RoomSchedule {
  attemptedToday: boolean
  /** Rooms that beat the account twice stay closed for two days. */
  lockedStages: Set<number>
}

export class DoomTowerStore extends PublishedPolicyStore<DoomTowerPolicy> {
  readonly #rooms: EngineLedger<RoomLedger>

  constructor(root: string) {
    super(root, {
      area: 'DOOM_TOWER',
      refusal: REFUSAL,
      stamp: 'required',
      defaults: doomTowerDefaults,
      validate: validator(doomTowerPolicy, REFUSAL),
      migrate: withLaterSwitches,
      engineCopy: policy => ({ ...policy, difficultyOrder: policy.difficultyOrder ?? HARD_FIRST }),
    })
    this.#rooms = new EngineLedger(root, '.doom-tower-rooms.json')
  }

  /** Null when the engine's ledger gives no evidence for skipping a room. */
  roomSchedule(accountId: number, now: number): RoomSchedule | null {
    return this.#rooms.ask(accountId, ledger => ({
      attemptedToday: triedOn(utcDay(now), ledger) || lastMidnight(latestAttempt(ledger)) === lastMidnight(now),
      lockedStages: lockedStages(ledger, now),
    }))
  }
}

/** Each version knew the switches of the one before and some more; what it did not know was off. */
function withLaterSwitches(stored: Record<string, unknown>): unknown {
  const { dailyGoldKeyAllowance, dailySilverKeyAllowance, ...policy } = stored
  const later = ['silverEnabled', 'silverTargets', 'secretRoomsEnabled']
  const knowsSilver = later.some(name => Object.hasOwn(policy, name))
  return {
    ...(knowsSilver ? {} : { progressionEnabled: false, silverEnabled: false, silverTargets: null }),
    secretRoomsEnabled: false,
    ...policy,
  }
}

function triedOn(day: string, { days }: RoomLedger): boolean {
  return days.some(row => row.utcDay === day && fits(stageId, row.stageId) && fits(difficulty, row.difficulty))
}

/** Not a number when any of the times is none: then they prove nothing. */
function latestAttempt({ attempts }: RoomLedger): number {
  return Math.max(...(attempts ?? []).map(({ atUtc }) => instantOf(String(atUtc))))
}

function lockedStages({ rooms }: RoomLedger, now: number): Set<number> {
  const locked = rooms.filter(
    ({ defeats, latchedUtc }) => defeats === 2 && now - instantOf(String(latchedUtc)) < ROOM_LOCK_MS,
  )
  return new Set(locked.map(room => room.stageId))
}
