import type { LiveArenaPolicy } from '../../shared/settings/live-arena.ts'
import {
  boolean,
  fits,
  type Infer,
  integerIn,
  nullable,
  oneOf,
  optional,
  record,
  textOf,
  where,
} from '../../shared/shape.ts'
import { utcDay } from '../../shared/time.ts'
import { lobbyPrecondition } from './live-arena-match.ts'
import { type LiveArenaObservation, PATIENCE_MS } from './live-arena-observation.ts'
import {
  awaitsNewerInbox,
  type InboxLedgerRow,
  inboxReadback,
  inventory,
  resolved,
  selectInbox,
  withClaim,
} from './live-arena-refills.ts'

const CHECK = 'check-win-streak-dont-show-again'
const CANCEL = 'cancel-win-streak'
const CLAIM = 'claim-daily-refill'
const INBOX = 'claim-inbox-refill'
const BUY = 'buy-shop-refill'

const count = integerIn(0)
const id = where(textOf(1, 256), 'filled text', text => text.trim() !== '')

/** A step whose effect is still to be seen, with what it was decided on. */
const pendingStep = record({
  popupId: optional(id),
  offerId: optional(id),
  resetId: optional(id),
  priceGems: optional(integerIn(1)),
  purchases: optional(count),
  gems: optional(count),
  kind: oneOf(CHECK, CANCEL, CLAIM, BUY),
  revision: count,
})

const checkpoint = record({
  /** When the checkpoint last changed. */
  observedAtMs: count,
  pending: nullable(pendingStep),
  /** The Win Streak invitation that was last cancelled. */
  dismissedPopup: nullable(id),
  claimedFree: boolean,
  /** What the shop said after the last purchase. */
  confirmedPurchases: count,
})

type PendingStep = Infer<typeof pendingStep>
export type LobbyCheckpoint = Infer<typeof checkpoint>

const untouched: LobbyCheckpoint = {
  observedAtMs: 0,
  pending: null,
  dismissedPopup: null,
  claimedFree: false,
  confirmedPurchases: 0,
}

/** Whether this is what the account did in its lobby on the given day. */
export function validLobbyCheckpoint(value: unknown, day: string): value is LobbyCheckpoint {
  if (!fits(checkpoint, value) || utcDay(value.observedAtMs) !== day) return false
  const { pending, claimedFree, confirmedPurchases } = value
  if (!pending) return true
  const { kind, popupId, offerId, resetId, priceGems = 0, purchases = -1, gems = -1 } = pending
  if (kind === CLAIM) return !claimedFree
  if (kind !== BUY) return popupId !== undefined
  return (
    offerId !== undefined && resetId === day && purchases >= confirmedPurchases && priceGems > 0 && gems >= priceGems
  )
}

export interface LobbyFacts {
  observation: LiveArenaObservation
  policy: LiveArenaPolicy
  now: number
  /** The day's checkpoint. */
  lobby: LobbyCheckpoint | null
  inbox: InboxLedgerRow[]
  /** An opponent is being looked for. */
  searchPending: boolean
}

export type LobbyAction =
  | { kind: typeof INBOX; claim: InboxLedgerRow }
  | { kind: typeof BUY; priceGems?: number }
  | { kind: typeof CHECK | typeof CANCEL | typeof CLAIM }

/** What comes before a search. Checkpoint and ledger are the given ones unless the decision changed them. */
interface LobbyReply {
  kind: 'hold' | 'wait' | 'ready' | 'action'
  reason: string
  lobby: LobbyCheckpoint | null
  inbox: InboxLedgerRow[]
  action?: LobbyAction
}

/** Dismisses the Win Streak invitation, and gets tokens when there are none. */
export function decideLobby(facts: LobbyFacts): LobbyReply {
  const { observation, lobby, searchPending } = facts
  // What covers a search must be answered, also when no new one could begin.
  const refusal = searchPending ? null : lobbyPrecondition(facts)
  if (refusal) return hold(refusal, facts)
  if (!lobby?.pending) return decidePopup(facts)
  const acknowledged = acknowledge(lobby, lobby.pending, observation)
  return acknowledged
    ? decidePopup({ ...facts, lobby: acknowledged })
    : wait(`Awaiting observed readback for ${lobby.pending.kind}`, facts)
}

/** The checkpoint without its pending step, once the game shows the effect or none will come; else null. */
function acknowledge(
  lobby: LobbyCheckpoint,
  pending: PendingStep,
  { observedAtMs, ageOf, revision, winStreakPopup: popup, tokens, dailyRefill, shop }: LiveArenaObservation,
): LobbyCheckpoint | null {
  if (observedAtMs === lobby.observedAtMs || revision < pending.revision) return null
  const done = { ...lobby, pending: null, observedAtMs }
  // By then an answer to the invitation was lost, and what still shows of it is answered anew.
  if (pending.popupId && ageOf(lobby.observedAtMs) >= PATIENCE_MS) return done
  switch (pending.kind) {
    case CHECK:
      return popup?.id === pending.popupId && popup?.dontShowAgain ? { ...done, dismissedPopup: null } : null
    case CANCEL:
      return popup ? null : { ...done, dismissedPopup: pending.popupId ?? null }
    case CLAIM:
      return tokens === 5 && dailyRefill === 'claimed' ? { ...done, claimedFree: true } : null
    case BUY: {
      const { gems = 0, priceGems = 0, purchases = 0, resetId } = pending
      const isBought = shop?.gems === gems - priceGems && shop.purchases === purchases + 1 && shop.resetId === resetId
      return tokens === 5 && isBought ? { ...done, confirmedPurchases: shop.purchases } : null
    }
  }
}

function decidePopup(facts: LobbyFacts): LobbyReply {
  const { observation, lobby, searchPending } = facts
  const { winStreakPopup: popup, observedAtMs } = observation
  if (!popup) return searchPending ? ready('Awaiting the owned matchmaking request', facts) : decideTokens(facts)
  if (popup.id === lobby?.dismissedPopup && observedAtMs === lobby.observedAtMs)
    return hold('Awaiting a newer Win Streak popup observation', facts)
  return reserve({ kind: popup.dontShowAgain ? CANCEL : CHECK, popupId: popup.id }, facts)
}

/** An open claim comes first: until the inbox tells how it ended, nobody knows what the tokens are. */
function decideTokens(facts: LobbyFacts): LobbyReply {
  const { observation, inbox, now } = facts
  const claim = inbox.find(row => row.status === 'pending')
  if (!claim) return decideRefill(facts)
  const read = inventory(observation, now)
  const status = inboxReadback(claim, observation, read)
  if (!status || !read) return wait(`Awaiting observed readback for ${INBOX}`, facts)
  const settled = { ...facts, inbox: resolved(inbox, claim, status, observation, read) }
  return status === 'complete'
    ? decideRefill(settled)
    : wait('Inbox item remains with unchanged balance; claim released', settled)
}

function decideRefill(facts: LobbyFacts): LobbyReply {
  const { observation, lobby } = facts
  const { tokens, dailyRefill, usage } = observation
  if (tokens > 0) return ready('Held token available', facts)
  if (dailyRefill !== 'available') return decideInbox(facts)
  if (!usage || usage.fights < FIGHTS_FOR_REFILL) return hold(UNEARNED, facts)
  if (lobby?.claimedFree || lobby?.confirmedPurchases) return hold('Daily refill claim status regressed', facts)
  return reserve({ kind: CLAIM }, facts)
}

const FIGHTS_FOR_REFILL = 5
const UNEARNED = 'Daily five-token refill is not yet earned'

function decideInbox(facts: LobbyFacts): LobbyReply {
  const { observation, policy, inbox: ledger, now } = facts
  if (!policy.useExpiringInboxRefills && policy.additionalInboxRefillsPerDay === 0) return decidePurchase(facts)
  const read = inventory(observation, now)
  if (!read) return hold('Current Live Arena inbox inventory unknown', facts)
  const inboxFacts = { inventory: read, observation, policy, ledger, now }
  const item = selectInbox(inboxFacts)
  if (item) {
    const { inbox, claim } = withClaim(item, inboxFacts)
    return { ...answer('action', INBOX, { ...facts, inbox }), action: { kind: INBOX, claim } }
  }
  return awaitsNewerInbox(inboxFacts)
    ? wait('Awaiting a newer inbox observation after a released claim', facts)
    : decidePurchase(facts)
}

function decidePurchase(facts: LobbyFacts): LobbyReply {
  const { observation, policy, lobby } = facts
  const { client, dailyRefill, usage, shop, dayKey } = observation
  const limit = policy.maxGemRefillsPerReset
  // The engine reads the offer by itself, and keeps to the limit.
  if (client && limit > 0) return { ...answer('action', BUY, facts), action: { kind: BUY } }
  if (dailyRefill === 'locked' || !usage || usage.fights < FIGHTS_FOR_REFILL) return hold(UNEARNED, facts)
  if (limit === 0) return hold('Shop refills disabled', facts)
  if (shop?.resetId !== dayKey) return hold('Current five-token shop quote or gem balance unknown', facts)
  if (shop.purchases < (lobby?.confirmedPurchases ?? 0)) return hold('Observed shop purchase count regressed', facts)
  if (shop.purchases >= limit) return hold('Daily shop refill limit reached', facts)
  if (shop.gems < shop.priceGems) return hold('Insufficient gems for quoted shop refill', facts)
  return reserve({ ...shop, kind: BUY }, facts)
}

/** Puts the step into the checkpoint, where it stays until its effect shows. */
function reserve(step: Omit<PendingStep, 'revision'>, facts: LobbyFacts): LobbyReply {
  const { observedAtMs, revision } = facts.observation
  const lobby = { ...(facts.lobby ?? untouched), pending: { ...step, revision }, observedAtMs }
  return { ...answer('action', step.kind, { ...facts, lobby }), action: step }
}

function answer(kind: LobbyReply['kind'], reason: string, { lobby, inbox }: LobbyFacts): LobbyReply {
  return { kind, reason, lobby, inbox }
}

function hold(reason: string, facts: LobbyFacts): LobbyReply {
  return answer('hold', reason, facts)
}

function wait(reason: string, facts: LobbyFacts): LobbyReply {
  return answer('wait', reason, facts)
}

function ready(reason: string, facts: LobbyFacts): LobbyReply {
  return answer('ready', reason, facts)
}
