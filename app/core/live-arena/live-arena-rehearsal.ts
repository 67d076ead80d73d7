/*
 * Plays Live Arena matches against the real session logic, with a made-up wallet, roster and clock
 * in place of the game. Each step builds a sample from the wallet and the phase, lets the session
 * judge it, and then applies the action it asks for to the wallet, so that the next sample shows
 * the effect. A match walks through lobby, picks, ban, leader, battle and result in that order,
 * and stops at the first reply that is not the expected one. A day repeats this with one wallet
 * and one session until a match ends without a result.
 */
import { championFamilyBase } from '../../shared/champions.ts'
import type { MatchOutcome } from '../../shared/live-arena-history.ts'
import type { LiveArenaPolicy } from '../../shared/settings/live-arena.ts'
import { boolean, fits, oneOf } from '../../shared/shape.ts'
import type { ArenaInboxItem } from '../../shared/snapshot/snapshot.ts'
import { HOUR_MS, MINUTE_MS, stamp, utcDay } from '../../shared/time.ts'
import type { DraftFacts, DraftHero } from './draft-selection.ts'
import type { Advance } from './journal-advance.ts'
import type { ArenaSample, LiveArenaObservation, PhaseFacts } from './live-arena-observation.ts'
import { LiveArenaSession } from './live-arena-session.ts'
import { fixtureInbox, fixtureOpponents, fixtureRoster, fixtureStart } from './rehearsal-fixtures.ts'
import type { LiveArenaRecord } from './session-record.ts'

interface RehearsalRow {
  phase: string
  detail: string
  /** The kinds of champions that the row is about. */
  types: number[]
}

/** What the made-up account owns. */
interface FixtureWallet {
  fights: number
  losses: number
  tokens: number
  dailyClaimed: boolean
  purchases: number
  gems: number
  inbox: ArenaInboxItem[]
  /** The Win Streak invitation shows. */
  popup: boolean
  /**
   * Fixed for the wallet, so a whole rehearsed day has the same ending for each match.
   */
  outcome: MatchOutcome
}

const start: FixtureWallet = {
  fights: 0,
  losses: 0,
  tokens: 0,
  dailyClaimed: false,
  purchases: 0,
  gems: 500,
  inbox: [],
  popup: false,
  outcome: 'win',
}

/**
 * The fight counts fit the refill rule in `#judge`: from 5 fights on the earned refill is
 * available. The last two have it claimed already, so that with no tokens only the inbox or the
 * shop is left.
 */
const scenarios = {
  opening: { ...start, tokens: 5, popup: true },
  earned: { ...start, fights: 5 },
  inbox: { ...start, fights: 10, dailyClaimed: true, inbox: [...fixtureInbox] },
  shop: { ...start, fights: 10, dailyClaimed: true },
}

interface Rehearsal {
  accountId: number
  policy: LiveArenaPolicy
  tier: DraftFacts['tier']
  /** The account picks first. */
  first: boolean
  scenario?: keyof typeof scenarios
  /** Sees every sample before it is judged. */
  capture?: (sample: ArenaSample & PhaseFacts) => void
}

const tier = oneOf('bronze', 'silver', 'gold')

/** Plays one made-up match by the real rules, and tells what happens. */
export function rehearseLiveArena({ scenario = 'opening', ...rehearsal }: Rehearsal): RehearsalRow[] {
  // Only own keys count; a plain lookup would also find inherited names such as `toString`.
  if (!Object.hasOwn(scenarios, scenario)) throw new Error('Choose a rehearsal starting point.')
  if (!fits(tier, rehearsal.tier) || !fits(boolean, rehearsal.first))
    throw new Error('Choose a ranked tier and first pick.')
  // The walk changes its wallet, so it gets a deep copy; otherwise one rehearsal would spend the
  // tokens of the next.
  return rehearseMatch(rehearsal, structuredClone(scenarios[scenario]), openMemory())
}

/** Plays made-up matches for as long as the policy finds tokens, and tells why it stopped. */
export function rehearseFixtureDay({
  accountId,
  policy,
  capture,
}: Pick<Rehearsal, 'accountId' | 'policy' | 'capture'>) {
  // Shared by the matches of the day, which is how fights, gems and used refills carry over from
  // one to the next.
  const wallet: FixtureWallet = { ...start, tokens: 5, popup: true, outcome: 'loss', inbox: [...fixtureInbox] }
  const session = openMemory()
  while (true) {
    // Sides alternate: the account picks first in the first match, second in the next.
    const first = wallet.fights % 2 === 0
    const last = rehearseMatch({ accountId, policy, capture, tier: 'gold', first }, wallet, session).at(-1)
    // A completed match ends in a Result row and a stopped one in a Hold row, whose detail is the
    // session's reason. This is the only way out of the loop.
    if (last?.phase !== 'Result') return { ...wallet, stopReason: last?.detail }
  }
}

/** A journal that ends with the rehearsal. */
function openMemory(): LiveArenaSession {
  // Each call has its own records. The matches of a day share one session, so the journal of
  // earlier matches is there for later ones.
  const records = new Map<number, LiveArenaRecord>()
  return new LiveArenaSession({
    read: accountId => records.get(accountId) ?? null,
    save: (accountId, record) => records.set(accountId, record),
    fileOf: () => 'none',
  })
}

type Walk = Omit<Rehearsal, 'scenario'>

function rehearseMatch(rehearsal: Walk, wallet: FixtureWallet, session: LiveArenaSession): RehearsalRow[] {
  const walk = new MatchWalk(rehearsal, wallet, session)
  // The order matters, since each part relies on what the ones before left in the draft and the
  // wallet. The first that answers false skips the rest, and `reason` then explains the Hold row.
  const isPlayed = walk.lobby() && walk.picks() && walk.ban() && walk.leader() && walk.battle() && walk.result()
  return isPlayed ? walk.rows : [...walk.rows, { phase: 'Hold', detail: walk.reason, types: [] }]
}

const WINDOW_MS = 4 * HOUR_MS
const MATCH_MS = MINUTE_MS
/** For each champion of a turn */
const PICK_MS = 30_000
/** Since the match began */
const BAN_UNTIL_MS = 60_000
const LEADER_UNTIL_MS = 80_000
/**
 * Champions per turn, with the sides taking turns. Either side comes to five: 1 + 2 + 2 or 2 + 2 +
 * 1.
 */
const PICKS = [1, 2, 2, 2, 2, 1]

type Turn = Pick<DraftFacts, 'phase' | 'turn' | 'turnId' | 'deadlineMs' | 'requiredCount' | 'legalCandidates'>

/** Each part answers whether the rules did what was expected; else `reason` is theirs. */
class MatchWalk {
  readonly rows: RehearsalRow[] = []
  reason = ''
  readonly #rehearsal: Walk
  readonly #wallet: FixtureWallet
  readonly #session: LiveArenaSession
  readonly #matchId: string
  readonly #roster: DraftHero[]
  readonly #opponents: DraftHero[]
  /**
   * The reference is fixed, but its fields are filled in as the match goes on and go into each
   * later turn's sample.
   */
  readonly #draft: Omit<DraftFacts, keyof Turn>
  #requestId: string | undefined
  /**
   * Counts the samples of this match. It drives both the clock and the revision, so it must go up
   * once for each sample.
   */
  #samples = 0

  constructor(rehearsal: Walk, wallet: FixtureWallet, session: LiveArenaSession) {
    // The rehearsal runs even where the policy is switched off; the copies keep the caller's
    // policy as it was.
    this.#rehearsal = { ...rehearsal, policy: { ...rehearsal.policy, enabled: true } }
    this.#wallet = wallet
    this.#session = session
    // Derived from the fights so far, so each match of a day has its own name in the shared
    // journal.
    this.#matchId = `rehearsal-${wallet.fights + 1}`
    this.#roster = fixtureRoster(rehearsal.policy)
    this.#opponents = fixtureOpponents(rehearsal.policy)
    const nobody = { selfBan: null, opponentBan: null, selfLeader: null, opponentLeader: null }
    this.#draft = { tier: rehearsal.tier, selfPicks: [], opponentPicks: [], leaderAuras: null, ...nobody }
  }

  /** Dismisses the invitation, gets tokens where there are none, and looks for an opponent. */
  lobby(): boolean {
    const wallet = this.#wallet
    let dontShowAgain = false
    // Reads the wallet and the checkbox anew at each call, so a look after a change shows that
    // change to the session.
    const look = () =>
      this.#judge({
        phase: 'lobby',
        matchId: null,
        winStreakPopup: wallet.popup ? { id: 'fixture-streak', dontShowAgain } : null,
      })
    let reply = look()
    if (reply.action?.kind === 'check-win-streak-dont-show-again') {
      this.#tell('Win Streak', 'Check “Don’t show again”.')
      dontShowAgain = true
      reply = look()
    }
    if (reply.action?.kind === 'cancel-win-streak') {
      this.#tell('Win Streak', 'Checkbox confirmed. Cancel the invitation.')
      wallet.popup = false
      reply = look()
    }
    // One refill at most for each match. If the session then asks for anything but an opponent,
    // the match is not played.
    if (this.#refill(reply)) reply = look()
    if (reply.action?.kind !== 'find-opponent') return false
    // Kept because later samples must carry the id of the request that led to the match.
    this.#requestId = reply.action.requestId
    this.#tell('Matchmaking', `Find a ranked opponent with ${wallet.tokens} fixture tokens in stock.`)
    // From here on the samples name the match. The session is expected to do nothing while it
    // waits for the draft.
    return this.#judge({ phase: 'matchmaking', matchId: this.#matchId }).kind === 'wait'
  }

  picks(): boolean {
    for (const [index, count] of PICKS.entries()) {
      // When the account picks first, turns 0, 2 and 4 are its own; otherwise 1, 3 and 5.
      const isOurs = (index % 2 === 0) === this.#rehearsal.first
      const reply = this.#turn({
        phase: 'pick',
        turn: isOurs ? 'self' : 'opponent',
        turnId: `pick-${index}`,
        deadlineMs: this.#now() + count * PICK_MS,
        requiredCount: count,
        legalCandidates: this.#roster,
      })
      // On its own turn the session must act, on the other side's turn it must hold still.
      if (reply.kind !== (isOurs ? 'action' : 'wait')) return false
      const picks = isOurs ? this.#chosen(reply, this.#roster) : this.#opponentsNext(count)
      if (picks.length < count) {
        this.reason = 'Insufficient legal fixture opponents.'
        return false
      }
      // New arrays instead of a push: samples already handed out share the old ones and must keep
      // the picks of their moment.
      if (isOurs) this.#draft.selfPicks = [...this.#draft.selfPicks, ...picks]
      else this.#draft.opponentPicks = [...this.#draft.opponentPicks, ...picks]
      this.#tell(isOurs ? 'Your picks' : 'Opponent picks', isOurs ? 'Policy selects' : 'Opponent selects', picks)
    }
    return true
  }

  ban(): boolean {
    const { selfPicks, opponentPicks } = this.#draft
    const reply = this.#turn({
      phase: 'ban',
      turn: 'both',
      turnId: 'ban',
      deadlineMs: this.#start() + BAN_UNTIL_MS,
      requiredCount: 1,
      legalCandidates: opponentPicks,
    })
    const banned = this.#chosen(reply, opponentPicks)
    // The opponent's ban falls on the account's first pick, whatever it is. `leader` relies on
    // this.
    const lost = selfPicks.slice(0, 1)
    if (banned.length === 0) return false
    this.#tell('Your ban', 'Remove opposing champion', banned)
    this.#tell('Opponent ban', 'Remove your first pick', lost)
    this.#draft.selfBan = banned[0]?.instanceId ?? null
    this.#draft.opponentBan = lost[0]?.instanceId ?? null
    return true
  }

  leader(): boolean {
    const { selfPicks, opponentPicks, selfBan } = this.#draft
    // The first pick was banned, so the other four remain as candidates.
    const legalCandidates = selfPicks.slice(1)
    const reply = this.#turn({
      phase: 'leader',
      turn: 'both',
      turnId: 'leader',
      deadlineMs: this.#start() + LEADER_UNTIL_MS,
      requiredCount: 1,
      legalCandidates,
    })
    const leader = this.#chosen(reply, legalCandidates)
    if (leader.length === 0) return false
    this.#tell('Your leader', 'Lead the four survivors', leader)
    const opposing = opponentPicks.filter(hero => hero.instanceId !== selfBan).slice(0, 1)
    this.#tell('Opponent leader', 'Lead the four survivors', opposing)
    return true
  }

  battle(): boolean {
    const matchId = this.#matchId
    // Two samples are needed: the first shows Auto off and must bring the request to enable it,
    // the second shows it on and must bring no further action.
    if (this.#judge({ phase: 'battle', matchId, autoEnabled: false }).action?.kind !== 'enable-auto') return false
    if (this.#judge({ phase: 'battle', matchId, autoEnabled: true }).kind !== 'wait') return false
    this.#tell('Battle', 'Enable Auto and confirm it is on.')
    return true
  }

  result(): boolean {
    const wallet = this.#wallet
    const { outcome } = wallet
    // The token is gone before the result is judged, so that the sample shows it as spent. The
    // fight is counted only after the session has settled, because clock, revision and usage are
    // computed from that count and would jump in the middle of the match.
    wallet.tokens--
    if (this.#judge({ phase: 'result', matchId: this.#matchId, outcome, quests: [] }).kind !== 'settled') return false
    wallet.fights++
    if (outcome === 'loss') wallet.losses++
    const ending = outcome === 'win' ? 'victory' : 'defeat'
    this.#tell('Result', `Fixture ${ending}. Confirmed one token spent, ${wallet.tokens} remaining.`)
    return true
  }

  /**
   * Stands in for the game by carrying out the requested refill on the wallet. False means that
   * the reply asked for none, and the caller keeps that reply.
   */
  #refill({ action }: Advance): boolean {
    const wallet = this.#wallet
    if (action?.kind === 'claim-daily-refill') {
      wallet.tokens += 5
      wallet.dailyClaimed = true
      this.#tell('Daily refill', 'Claim five earned tokens.')
    } else if (action?.kind === 'claim-inbox-refill') {
      const { itemId, tokens, expiring } = action.claim
      const item = wallet.inbox.find(({ ItemId }) => ItemId === itemId)
      if (!item) throw new Error('Requested inbox item is missing from the fixture.')
      wallet.inbox = wallet.inbox.filter(one => one !== item)
      wallet.tokens += tokens
      this.#tell('Inbox refill', `Claim ${tokens} tokens from an ${expiring ? 'expiring' : 'additional'} inbox refill.`)
    } else if (action?.kind === 'buy-shop-refill') {
      const price = action.priceGems ?? 0
      wallet.tokens += 5
      wallet.gems -= price
      // Also moves the shop on: the next sample has another offer id and a price 25 gems higher.
      wallet.purchases++
      this.#tell('Shop refill', `Buy five tokens for ${price} fixture gems.`)
    } else return false
    return true
  }

  #turn(turn: Turn): Advance {
    return this.#judge({ ...this.#draft, ...turn, matchId: this.#matchId })
  }

  /**
   * Returns the champions in the order of the candidates, not of the reply. A reply without
   * champions gives an empty list, which the callers take as a failure.
   */
  #chosen({ action }: Advance, candidates: DraftHero[]): DraftHero[] {
    const ids = action && 'instanceIds' in action ? action.instanceIds : []
    return candidates.filter(hero => ids.includes(hero.instanceId))
  }

  /** The opponent takes whom it may, in its own order. */
  #opponentsNext(count: number): DraftHero[] {
    const { tier, selfPicks, opponentPicks } = this.#draft
    const taken = new Set([...selfPicks, ...opponentPicks].map(hero => championFamilyBase(hero.typeId)))
    // In gold a family is closed as soon as either side has picked from it; in the other tiers
    // only the opponent's own picks are ruled out. The result may be shorter than `count`, which
    // `picks` checks.
    return this.#opponents
      .filter(hero => !opponentPicks.includes(hero) && (tier !== 'gold' || !taken.has(championFamilyBase(hero.typeId))))
      .slice(0, count)
  }

  #start(): number {
    // Each match has a slot of one minute: after two fights the third begins 120 seconds after the
    // start. A match takes at most 16 samples, a second apart, so it ends before the next slot.
    return fixtureStart + this.#wallet.fights * MATCH_MS
  }

  #now(): number {
    return this.#start() + this.#samples * 1000
  }

  /** Every sample comes a second after the last one. */
  #judge(phase: PhaseFacts & Partial<LiveArenaObservation>): Advance {
    const { accountId, policy, capture } = this.#rehearsal
    const { fights, losses, tokens, dailyClaimed, purchases, gems, inbox } = this.#wallet
    // Taken once, so that the day, the inbox stamp and the age of things agree within one sample.
    const now = this.#now()
    const dayKey = utcDay(now)
    // The revision leaves 60 numbers for each match: sample 5 of the first is 5, the first sample
    // of the second is 60, so it keeps rising. Usage counts one token for each fight. The phase is
    // spread last, so the lobby's invitation replaces the null given here.
    const sample = {
      accountId,
      observedAtMs: now,
      dayKey,
      revision: fights * 60 + this.#samples,
      tokens,
      assignedMatchId: null,
      client: null,
      eligible: true,
      windowOpen: true,
      windowClosesAtMs: fixtureStart + WINDOW_MS,
      tokenCost: 1,
      usage: { fights, losses, tokens: fights },
      winStreakPopup: null,
      dailyRefill: dailyClaimed ? 'claimed' : fights >= 5 ? 'available' : 'locked',
      inboxRefills: { AsOfUtc: stamp(now), Error: null, Items: inbox },
      shop: {
        gems,
        offerId: `fixture-offer-${purchases}`,
        resetId: dayKey,
        purchases,
        priceGems: 25 * (purchases + 1),
      },
      matchmakingRequestId: this.#requestId,
      ...phase,
    } as ArenaSample & PhaseFacts
    this.#samples++
    // A copy, so that whoever captures the sample cannot alter what the session judges.
    capture?.(structuredClone(sample))
    // `ageOf` is added only after the capture, because `structuredClone` throws on functions.
    const observation = { ...sample, ageOf: (moment: number) => now - moment }
    const reply = this.#session.advance(accountId, { observation, policy, now }, { dispatch: true })
    // Kept for each reply, so that a walk that stops can tell the latest reason.
    this.reason = reply.reason
    return reply
  }

  #tell(phase: string, detail: string, heroes: DraftHero[] = []): void {
    this.rows.push({ phase, detail, types: heroes.map(hero => hero.typeId) })
  }
}
