/*
 * Checks a Demon Lord reading from the outside in: the scalars first, then the difficulty rows,
 * then the chests of each row. A reading with an error takes a separate path and must hold nothing
 * else. The first fault found ends the check and is returned as a sentence; null means none was
 * found.
 */
import type { DemonLordDifficulty, DemonLordState } from '../../../shared/snapshot/snapshot.ts'
import { utcKey } from '../../../shared/time.ts'
import { isDate, isDateOrNull, within } from './terms.ts'

export function checkDemonLordGrammar(lord: DemonLordState): string | null {
  if (lord.Error !== null)
    return carriesOnlyError(lord) ? null : 'unknown Demon Lord availability must carry only an error'
  if (!isDate(lord.StartTimeUtc) || !within(lord.MaxUnlockedId, 0, 6))
    return 'Demon Lord read without a period start or max unlocked difficulty'
  if (!within(lord.MaxBossKeys, 0, 100)) return 'Demon Lord read without a plausible key regeneration cap'
  // A cap of 0 cannot go with a next key time: with MaxBossKeys 0 even a well-formed deadline is
  // refused, while null passes.
  if (lord.NextKeyAtUtc !== null && (!utcKey(lord.NextKeyAtUtc) || lord.MaxBossKeys === 0))
    return 'Demon Lord NextKeyAtUtc must be a UTC deadline with a positive regeneration cap'
  if (!within(lord.PendingChestDifficultyCount, 0, 6))
    return 'Demon Lord pending chest difficulty count is outside 0..6'
  if (!isDateOrNull(lord.NextRefreshTimeUtc)) return 'Demon Lord NextRefreshTimeUtc is not a date'
  if (!isDateOrNull(lord.BossPeriodTimeUtc)) return 'Demon Lord BossPeriodTimeUtc is not a date'
  return checkDifficulties(lord.Difficulties)
}

/**
 * The rest pattern gathers the members not named here, so a member added to the state must also be
 * null beside an error unless it is named in this pattern.
 */
function carriesOnlyError({ Error: error, Difficulties, ...scalars }: DemonLordState): boolean {
  return error !== '' && Difficulties.length === 0 && Object.values(scalars).every(value => value === null)
}

function checkDifficulties(rows: DemonLordDifficulty[]): string | null {
  if (rows.length > 6) return 'Demon Lord difficulty rows exceed bounds'
  const seen = new Set<number>()
  for (const row of rows) {
    if (!within(row.DifficultyId, 0, 5) || seen.has(row.DifficultyId))
      return 'invalid or duplicate Demon Lord difficulty row'
    seen.add(row.DifficultyId)
    if (row.DamageTaken < 0 || row.Revision < 0) return 'negative Demon Lord damage or revision'
    const attack = row.OwnAttack
    // A null attack record passes; a present one must have no negative count.
    if (attack && (attack.GivenDamage < 0 || attack.SpentKeys < 0 || attack.HeroCount < 0))
      return 'invalid Demon Lord attack record'
    const fault = checkChests(row.Chests)
    if (fault) return fault
  }
  return null
}

function checkChests(chests: DemonLordDifficulty['Chests']): string | null {
  if (chests.length > 4) return 'Demon Lord chest rows exceed bounds'
  // The set is made anew for each difficulty, so range 1 may appear under two difficulties but not
  // twice under one.
  const seen = new Set<number>()
  for (const { RangeId, MinDamage } of chests) {
    if (!within(RangeId, 1, 4) || seen.has(RangeId)) return 'invalid or duplicate Demon Lord chest range'
    seen.add(RangeId)
    if (MinDamage !== null && MinDamage < 0) return 'negative Demon Lord chest minimum damage'
  }
  return null
}
