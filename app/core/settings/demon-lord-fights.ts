import {
  type DemonLordHistoryRow,
  type DemonLordHold,
  demonLordDamage,
  demonLordHistory,
  demonLordHold,
} from '../../shared/settings/demon-lord.ts'
import { fits, isRecord } from '../../shared/shape.ts'
import { utcKey } from '../../shared/time.ts'

const MAX_FIGHTS = 64

/** A fight in the engine's ledger, the newest last. Only that it names its account is known of it. */
export interface DemonLordFight {
  Reservation: Record<string, unknown>
  Result?: unknown
  HoldCleared?: unknown
  /** The reservation was given up without a result. */
  Retired?: unknown
  /** The difficulty whose key went although there is no result. */
  HeldDifficulty?: unknown
}

export function checkedFights(ledger: unknown, accountId: number): DemonLordFight[] {
  const ofAccount = (fight: unknown) =>
    isRecord(fight) && isRecord(fight.Reservation) && fight.Reservation.AccountId === accountId
  if (!Array.isArray(ledger) || ledger.length > MAX_FIGHTS || !ledger.every(ofAccount))
    throw new Error('Invalid Demon Lord ledger.')
  return ledger
}

/** The newest fight that missed the game's damage target and still waits for the operator's word. */
export function lowDamageHold(fights: DemonLordFight[], accountId: number): DemonLordHold | null {
  const missed = fights.findLast(isUnreviewedMiss)
  if (!missed) return null
  const { BossPeriod = null, DayStartUtc = null, Revision = 0 } = missed.Reservation
  const { Difficulty, KeysSpent, Damage, Target } = missed.Result as Record<string, unknown>
  const hold = {
    accountId,
    difficulty: Difficulty,
    keysSpent: KeysSpent,
    damage: Damage,
    target: Target,
    bossPeriod: BossPeriod,
    dayStartUtc: DayStartUtc,
    revision: Revision,
  }
  if (!fits(demonLordHold, hold)) throw new Error('Invalid Demon Lord ledger hold entry.')
  return hold
}

/** Several keys on one difficulty add up to the target, so a single fight among them misses nothing. */
function isUnreviewedMiss({ Reservation, Result, HoldCleared }: DemonLordFight): boolean {
  if (HoldCleared === true || Reservation.UseCumulativeDamage === true) return false
  return isRecord(Result) && Result.TargetMet === false && Result.Reviewed === false
}

export function spentKeys(fights: DemonLordFight[]): DemonLordHistoryRow[] {
  const rows = fights.filter(spentAKey).map(historyRow).reverse()
  if (!fits(demonLordHistory, rows)) throw new Error('Invalid Demon Lord history entry.')
  return rows
}

function spentAKey({ Result, HeldDifficulty }: DemonLordFight): boolean {
  return (Result ?? HeldDifficulty ?? null) !== null
}

function historyRow(fight: DemonLordFight) {
  const { AttemptId, BossPeriod, DayStartUtc, StartedUtc = null, Difficulty } = fight.Reservation
  return {
    id: AttemptId,
    bossDay: dateOf(BossPeriod) ?? dateOf(DayStartUtc),
    startedAt: StartedUtc,
    difficulty: Difficulty,
    damage: damageOf(fight),
  }
}

function dateOf(stamp: unknown): string | null {
  return typeof stamp === 'string' && utcKey(stamp) ? stamp.slice(0, 10) : null
}

/** Null for a key that went without a result; undefined, which no row may hold, when the fight contradicts itself. */
function damageOf({ Reservation, Result, Retired, HeldDifficulty }: DemonLordFight): number | null | undefined {
  const { Difficulty } = Reservation
  if (!isRecord(Result)) return !Result && Retired === true && HeldDifficulty === Difficulty ? null : undefined
  const confirmed = Retired !== true && Result.KeysSpent === 1 && Result.Difficulty === Difficulty
  return confirmed && fits(demonLordDamage, Result.Damage) ? Result.Damage : undefined
}
