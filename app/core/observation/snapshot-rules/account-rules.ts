/*
 * Checks the account part of a snapshot and returns a sentence for the first broken rule, or null
 * when the rules hold. The top check chains the others with `??`, so a later one runs only after
 * those before it gave null, and the order decides which sentence a body with several faults
 * draws. The checks share no state; each reads its own part of the account.
 */
import { holdsRepeat, INT32_MAX } from '../../../shared/shape.ts'
import type {
  ArenaInbox,
  ArenaInboxItem,
  FactionWarsReading,
  MarketStock,
  PlaytimeRewards,
  ResourceBalance,
  SnapshotAccount,
} from '../../../shared/snapshot/snapshot.ts'
import { instantAt, TICKS_AT_EPOCH } from '../../../shared/tick-counts.ts'
import { DAY_MS, instantOf, isCalendarDay, utcKey } from '../../../shared/time.ts'
import { checkDemonLordGrammar } from './demon-lord-rules.ts'
import { checkDoomTowerGrammar } from './doom-tower-rules.ts'
import { isBlank, within } from './terms.ts'

/** The account's key in the files of RSL Helper. */
export const RSL_HELPER_ACCOUNT_KEY = /^um[0-9]{1,32}$/

export function checkAccount(account: SnapshotAccount): string | null {
  // A part that is null makes its `&&` yield null, which `??` passes over, so an account without
  // market stock or playtime rewards is still valid.
  return (
    checkHelperKey(account.RslHelperAccountKey) ??
    checkFactionWars(account.FactionWars) ??
    checkDemonLordGrammar(account.DemonLord) ??
    checkDoomTowerGrammar(account.DoomTower) ??
    checkArenaInboxGrammar(account.ArenaInbox) ??
    (account.MarketStock && checkMarketStock(account.MarketStock)) ??
    (account.PlaytimeRewards && checkPlaytimeRewards(account.PlaytimeRewards)) ??
    checkResourceBalances(account.ResourceBalances)
  )
}

function checkHelperKey(key: string | null): string | null {
  return key === null || RSL_HELPER_ACCOUNT_KEY.test(key) ? null : 'invalid RSL Helper account key'
}

/**
 * Admits two shapes: a non-empty error with the other three members null, or a null error with all
 * three present.
 */
function checkFactionWars(wars: FactionWarsReading): string | null {
  const { DayUtc: day, ValidUntilUtc: validUntil, OpenKeyResourceTypeIds: crypts } = wars
  if (wars.Error !== null) {
    const onlyError = wars.Error !== '' && day === null && validUntil === null && crypts === null
    return onlyError ? null : 'unknown Faction Wars availability must carry only an error'
  }
  if (day === null || !isCalendarDay(day) || validUntil === null || crypts === null)
    return 'invalid Faction Wars availability'
  const validFor = instantOf(validUntil) - instantOf(day)
  // Written as a negated range so that NaN is refused too: both comparisons are false for it. A
  // span of exactly DAY_MS passes, a span of zero does not.
  if (!(validFor > 0 && validFor <= DAY_MS)) return 'invalid Faction Wars availability'
  const valid = crypts.every(id => within(id, 501, 516)) && !holdsRepeat(crypts, id => id)
  return valid ? null : 'invalid or duplicate Faction Wars crypt'
}

function checkArenaInboxGrammar({ AsOfUtc, Error: error, Items: items }: ArenaInbox): string | null {
  // A sample that could not be taken has neither items nor time, only a non-blank error. An empty
  // item list is different: it is a taken sample and needs its time.
  if (items === null && AsOfUtc === null && !isBlank(error)) return null
  const asOf = AsOfUtc && utcKey(AsOfUtc)
  if (!asOf || error !== null || items === null || items.length > 2000) return 'invalid ArenaInbox sample or error'
  const valid = items.every(item => isTokenRefill(item, asOf)) && !holdsRepeat(items, item => item.ItemId)
  return valid ? null : 'invalid or duplicate ArenaInbox item'
}

/**
 * The expiry must lie strictly after the sample, so an item that expires at the sample's own
 * moment is refused.
 */
function isTokenRefill({ ItemId, ResourceTypeId, Tokens, ExpiresUtc }: ArenaInboxItem, asOf: string): boolean {
  return (
    within(ItemId, 1, INT32_MAX) &&
    [3, 6, 7].includes(ResourceTypeId) &&
    [5, 10].includes(Tokens) &&
    (utcKey(ExpiresUtc) ?? '') > asOf
  )
}

function checkMarketStock({ Revision, NextRefreshUtc }: MarketStock): string | null {
  // The pattern must come before BigInt, which throws a SyntaxError on text such as "12a". It also
  // refuses a zero, a sign and leading zeros.
  if (!/^[1-9][0-9]{0,18}$/.test(Revision) || !utcKey(NextRefreshUtc)) return 'invalid Market refresh timer'
  const ticks = BigInt(Revision)
  const interval = instantOf(NextRefreshUtc) - instantAt(ticks)
  return ticks >= TICKS_AT_EPOCH && within(interval, 1000, DAY_MS) ? null : 'invalid Market refresh interval'
}

function checkPlaytimeRewards({ Collected, Total, AllUnlockAtUtc, ResetAtUtc }: PlaytimeRewards): string | null {
  const valid = within(Collected, 0, Total) && Total <= 128 && utcKey(AllUnlockAtUtc) && utcKey(ResetAtUtc)
  return valid ? null : 'invalid playtime reward progress'
}

function checkResourceBalances(balances: ResourceBalance[]): string | null {
  const valid =
    balances.every(row => within(row.ResourceTypeId, 1) && (row.Amount === null || within(row.Amount, 0))) &&
    !holdsRepeat(balances, row => row.ResourceTypeId)
  // Bad and repeated rows are reported before the size, so an oversized list with a duplicate
  // draws this sentence. A null Amount passes; a negative one does not.
  if (!valid) return 'invalid or duplicate account resource balance'
  return balances.length > 4282 ? 'resource balance inventory exceeds bounds' : null
}
