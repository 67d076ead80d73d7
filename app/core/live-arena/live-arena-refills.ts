import type { ActionRun } from '../../shared/action-runs.ts'
import { type InboxClaimTarget, inboxClaimKey } from '../../shared/live-arena-step.ts'
import type { LiveArenaPolicy } from '../../shared/settings/live-arena.ts'
import {
  boolean,
  INT32_MAX,
  type Infer,
  integerIn,
  list,
  oneOf,
  optional,
  record,
  rule,
  string,
  where,
} from '../../shared/shape.ts'
import type { ArenaInboxItem } from '../../shared/snapshot/snapshot.ts'
import { ticksAt } from '../../shared/tick-counts.ts'
import { DAY_MS, instantOf, stamp, utcDay, utcKey } from '../../shared/time.ts'
import { type ArenaFacts, FRESH_MS, PATIENCE_MS } from './live-arena-observation.ts'
import { wasRefused } from './refused-runs.ts'

const LIVE_ARENA_REFILL = 7

const instant = integerIn(1, 8_640_000_000_000_000)

const ledgerRow = record({
  itemId: integerIn(1, INT32_MAX),
  resourceTypeId: oneOf(LIVE_ARENA_REFILL),
  expiresAtMs: instant,
  /** To 100 ns, of which milliseconds know nothing. */
  expiresUtc: rule<string>('a full UTC stamp', value => typeof value === 'string' && canonicalUtc(value) === value),
  tokens: oneOf(5, 10),
  /** It was to expire within a day of the claim. */
  expiring: boolean,
  resetId: string,
  /** The game process that was asked; absent in a rehearsal. */
  client: optional(record({ pid: integerIn(1, INT32_MAX), startedUtc: rule<string>('a UTC stamp', isStamp) })),
  status: oneOf('pending', 'complete', 'not-executed'),
  observedAtMs: instant,
  inventoryAtMs: instant,
  issuedAtMs: instant,
  revision: integerIn(0),
  completedResetId: optional(string),
  resolvedAtMs: optional(instant),
  resolvedInventoryAtMs: optional(instant),
})

export type InboxLedgerRow = Infer<typeof ledgerRow>

/** Every claim of a refill, so that none is claimed twice. */
export const inboxLedger = where(
  list(
    where(ledgerRow, 'a consistent claim', row => isConsistent(row) && isResolvedInOrder(row)),
    { distinct: itemKey },
  ),
  'a ledger with one open claim at most',
  rows => rows.filter(row => row.status === 'pending').length <= 1,
)

function isConsistent({ client, expiresUtc, expiresAtMs, expiring, ...row }: InboxLedgerRow): boolean {
  const { observedAtMs, inventoryAtMs, issuedAtMs } = row
  return (
    instantOf(expiresUtc) === expiresAtMs &&
    row.resetId === utcDay(observedAtMs) &&
    observedAtMs <= issuedAtMs &&
    inventoryAtMs <= (client ? issuedAtMs : observedAtMs) &&
    issuedAtMs - inventoryAtMs <= FRESH_MS &&
    !expiresBy(expiresUtc, issuedAtMs) &&
    expiring === expiresBy(expiresUtc, issuedAtMs + DAY_MS)
  )
}

function isResolvedInOrder({ status, client, observedAtMs, issuedAtMs, ...row }: InboxLedgerRow): boolean {
  if (status === 'pending') return true
  const { resolvedAtMs = 0, resolvedInventoryAtMs = 0, completedResetId } = row
  return (
    resolvedAtMs > observedAtMs &&
    completedResetId === utcDay(resolvedAtMs) &&
    resolvedInventoryAtMs > issuedAtMs &&
    resolvedInventoryAtMs <= resolvedAtMs + (client ? FRESH_MS : 0)
  )
}

function isStamp(value: unknown): boolean {
  return typeof value === 'string' && utcKey(value) !== null
}

/** The stamp with all seven fraction digits; such texts order in time. Empty when it is none. */
function canonicalUtc(text: string): string {
  const key = utcKey(text)
  return key ? `${key.slice(0, 19)}.${key.slice(19)}Z` : ''
}

function expiresBy(expiresUtc: string, time: number): boolean {
  return canonicalUtc(expiresUtc) <= canonicalUtc(stamp(time))
}

function itemKey({ itemId, expiresUtc }: Pick<InboxLedgerRow, 'itemId' | 'expiresUtc'>): string {
  return `${itemId} ${canonicalUtc(expiresUtc)}`
}

/** What waits in the inbox, as long as it is fresh and of the observation's day. */
interface InboxInventory {
  asOfMs: number
  items: ArenaInboxItem[]
}

export function inventory(
  { inboxRefills, client, observedAtMs, dayKey }: ArenaFacts,
  now: number,
): InboxInventory | null {
  const { Error: error, AsOfUtc, Items: items } = inboxRefills
  const asOfMs = instantOf(AsOfUtc)
  // The engine stamps a sample before it reads the inbox.
  const latest = client ? now : observedAtMs
  const isCurrent = AsOfUtc?.slice(0, 10) === dayKey && asOfMs <= latest && now - asOfMs <= FRESH_MS
  return error === null && items && isCurrent ? { asOfMs, items } : null
}

interface InboxFacts {
  inventory: InboxInventory
  observation: ArenaFacts
  policy: LiveArenaPolicy
  ledger: InboxLedgerRow[]
  now: number
}

/** The refill that is lost first, as far as the policy lets any be taken. */
export function selectInbox(facts: InboxFacts): ArenaInboxItem | null {
  const allowed = facts.inventory.items.filter(item => isAllowed(item, facts))
  return allowed.sort(byUrgency)[0] ?? null
}

function isAllowed(item: ArenaInboxItem, { inventory, observation, policy, ledger, now }: InboxFacts): boolean {
  if (item.ResourceTypeId !== LIVE_ARENA_REFILL || expiresBy(item.ExpiresUtc, now)) return false
  const claimed = ledger.find(row => itemKey(row) === itemKey(namesOf(item)))
  if (claimed && !isReleasedBefore(claimed, observation, inventory)) return false
  if (expiresBy(item.ExpiresUtc, now + DAY_MS)) return policy.useExpiringInboxRefills
  return additionalClaims(ledger, observation.dayKey) < policy.additionalInboxRefillsPerDay
}

/** A claim that came to nothing gives its refill back to whoever has looked at the inbox since. */
function isReleasedBefore(row: InboxLedgerRow, { observedAtMs }: ArenaFacts, { asOfMs }: InboxInventory) {
  const { status, resolvedAtMs = 0, resolvedInventoryAtMs = 0 } = row
  return status === 'not-executed' && resolvedAtMs !== observedAtMs && resolvedInventoryAtMs !== asOfMs
}

/** Whether the inbox must be read again before a released refill can be judged. */
export function awaitsNewerInbox({ ledger, observation, inventory }: InboxFacts): boolean {
  return ledger.some(row => row.status === 'not-executed' && !isReleasedBefore(row, observation, inventory))
}

/** Those of the day that were not about to expire. */
function additionalClaims(ledger: InboxLedgerRow[], dayKey: string): number {
  return ledger.filter(
    ({ expiring, status, resetId, completedResetId }) =>
      !expiring &&
      status !== 'not-executed' &&
      (status === 'pending' || resetId === dayKey || completedResetId === dayKey),
  ).length
}

function byUrgency(one: ArenaInboxItem, other: ArenaInboxItem): number {
  const [first, second] = [canonicalUtc(one.ExpiresUtc), canonicalUtc(other.ExpiresUtc)]
  if (first !== second) return first < second ? -1 : 1
  return one.Tokens - other.Tokens || one.ItemId - other.ItemId
}

function namesOf({ ItemId, ExpiresUtc }: ArenaInboxItem): Pick<InboxLedgerRow, 'itemId' | 'expiresUtc'> {
  return { itemId: ItemId, expiresUtc: canonicalUtc(ExpiresUtc) }
}

/** The ledger with a new claim, in place of an earlier one of the same refill. */
export function withClaim(item: ArenaInboxItem, { inventory, observation, ledger, now }: InboxFacts) {
  const { client, dayKey, observedAtMs, revision } = observation
  const claim: InboxLedgerRow = {
    itemId: item.ItemId,
    resourceTypeId: LIVE_ARENA_REFILL,
    expiresAtMs: instantOf(item.ExpiresUtc),
    expiresUtc: canonicalUtc(item.ExpiresUtc),
    tokens: item.Tokens as InboxLedgerRow['tokens'],
    expiring: expiresBy(item.ExpiresUtc, now + DAY_MS),
    resetId: dayKey,
    ...(client && { client }),
    status: 'pending',
    observedAtMs,
    inventoryAtMs: inventory.asOfMs,
    issuedAtMs: now,
    revision,
  }
  return { claim, inbox: [...ledger.filter(row => itemKey(row) !== itemKey(claim)), claim] }
}

export function liveInboxTarget({ itemId, tokens, expiring, expiresUtc, resetId }: InboxLedgerRow): InboxClaimTarget {
  const belowMs = BigInt(expiresUtc.slice(23, 27))
  return {
    itemId,
    tokens,
    expiring,
    expiresTicks: String(ticksAt(instantOf(expiresUtc)) + belowMs),
    resetTicks: String(ticksAt(instantOf(resetId))),
  }
}

/** What the inbox says of an open claim, read since it was sent. */
export function inboxReadback(
  row: InboxLedgerRow,
  { observedAtMs, ageOf, dayKey, revision, client, tokens }: ArenaFacts,
  inventory: InboxInventory | null,
): 'complete' | 'not-executed' | null {
  const isLater = observedAtMs !== row.observedAtMs && (dayKey !== row.resetId || revision >= row.revision)
  if (!isLater || !inventory) return null
  const isThere = inventory.items.some(item => item.ItemId === row.itemId)
  // After so long nothing is under way any more, and the tokens may have been spent by hand.
  if (ageOf(row.issuedAtMs) >= PATIENCE_MS) return isThere ? 'not-executed' : 'complete'
  if (!isThere) return tokens === row.tokens ? 'complete' : null
  // The game may still be at it, unless its counter has moved on.
  if (client || (dayKey === row.resetId && revision === row.revision)) return null
  return isUntouched(row, inventory, tokens) ? 'not-executed' : null
}

function isUntouched(row: InboxLedgerRow, { items }: InboxInventory, tokens: number): boolean {
  return tokens === 0 && items.some(item => itemKey(namesOf(item)) === itemKey(row) && item.Tokens === row.tokens)
}

export function resolved(
  ledger: InboxLedgerRow[],
  row: InboxLedgerRow,
  status: 'complete' | 'not-executed',
  { observedAtMs }: ArenaFacts,
  { asOfMs }: InboxInventory,
): InboxLedgerRow[] {
  // The ledger stays in order when the clock was set back since the claim, and names a day that the record has.
  const resolvedAtMs = Math.max(observedAtMs, row.observedAtMs + 1)
  const settled = {
    ...row,
    status,
    completedResetId: utcDay(resolvedAtMs),
    resolvedAtMs,
    resolvedInventoryAtMs: Math.max(asOfMs, row.issuedAtMs + 1),
  }
  return ledger.map(other => (other === row ? settled : other))
}

/** Settles the open claim where the inbox, or a run that was refused, proves how it ended; else the same ledger. */
export function reconcileLiveInbox(
  ledger: InboxLedgerRow[],
  observation: ArenaFacts,
  now: number,
  runs: readonly ActionRun[],
): InboxLedgerRow[] {
  const row = ledger.find(({ status }) => status === 'pending')
  const read = inventory(observation, now)
  if (!row || !read) return ledger
  const status = inboxReadback(row, observation, read) ?? (isRefused(row, observation, read, runs) && 'not-executed')
  return status ? resolved(ledger, row, status, observation, read) : ledger
}

function isRefused(
  row: InboxLedgerRow,
  { accountId, client, observedAtMs, tokens }: ArenaFacts,
  inventory: InboxInventory,
  runs: readonly ActionRun[],
): boolean {
  const key = inboxClaimKey(liveInboxTarget(row))
  return (
    client !== null &&
    row.client?.pid === client.pid &&
    row.client.startedUtc === client.startedUtc &&
    isUntouched(row, inventory, tokens) &&
    wasRefused(runs, { accountId, pid: client.pid, key, since: row.issuedAtMs, before: observedAtMs })
  )
}
