/*
 * Carries out one Live Arena step that the request names, on the account and the client's screens.
 * The step's name picks a function from a table; it first checks that the game offers the step now
 * and then makes the change. Every refusal is a NothingDone, thrown by expect, by matchOf or by
 * the inbox claim. Steps within a match go through matchOf first, so they act only on the match,
 * revision and phase they were aimed at.
 */
import type { LiveArenaStep, LiveArenaStepName } from '../../app/shared/live-arena-step.ts'
import { resource } from '../../app/shared/resources.ts'
import { utcDay } from '../../app/shared/time.ts'
import { spend } from '../game/deeds.ts'
import {
  banChampion,
  chooseLeader,
  LOBBY,
  type Match,
  mayBattle,
  pickChampions,
  searchMatch,
  switchToAuto,
  turnOf,
} from '../game/live-arena.ts'
import { NothingDone, type Run } from './run.ts'

/**
 * The shop sells the tokens for these gems; the daily reward gives the same number of tokens for
 * nothing.
 */
const REFILL = { gems: 80, tokens: 5 }

/** Does one step in the lobby, the draft, the battle or its result. */
export async function stepInLiveArena(run: Run): Promise<void> {
  const step = run.request.liveArenaAction
  if (!step) return
  await run.pass()
  // A refusal throws here, so the line below is printed only for a step that was done.
  steps[step.step](run, step)
  run.print(`live-arena: step=${step.step} ${step.step === 'buy-shop-refill' ? 'confirmed' : 'submitted'}`)
}

/** What each step does; one that the game does not offer now is refused. */
const steps: Record<LiveArenaStepName, (run: Run, step: LiveArenaStep) => void> = {
  open({ client }) {
    expect(client.screens.includes('VillageContext'), 'The village is not open.')
    client.screens = [LOBBY]
  },
  'close-chest'({ account: { liveArena } }) {
    expect(liveArena.isChestOpen, 'No chest is open.')
    liveArena.isChestOpen = false
  },
  'collect-reward'({ account, now }, { matchId, revision }) {
    const { liveArena, stock } = account
    // For a reward the step's matchId holds its kind and revision its id.
    const place = liveArena.rewards.findIndex(({ Kind, Id }) => Kind === matchId && Id === revision)
    expect(place >= 0, 'That reward is not there.')
    liveArena.rewards.splice(place, 1)
    if (matchId === 'daily') {
      liveArena.refillTaken = true
      stock.gain(resource.liveToken, REFILL.tokens, now)
    } else stock.gain(resource.gem, 10, now)
    // A regular reward opens a chest, which stays open until close-chest.
    liveArena.isChestOpen = matchId === 'regular'
  },
  'win-streak-check'({ account: { liveArena } }) {
    expect(liveArena.invitation.isOpen, 'No invitation is open.')
    // The invitation stays open after this. The check has to come before the cancel, since both
    // need it open.
    liveArena.invitation.dontShowAgain = true
  },
  'win-streak-cancel'({ account: { liveArena } }) {
    expect(liveArena.invitation.isOpen, 'No invitation is open.')
    liveArena.invitation.isOpen = false
  },
  'claim-inbox-refill'({ account, now }, { inbox }) {
    const item = account.inbox.find(({ ItemId }) => ItemId === inbox?.itemId)
    if (!item) throw new NothingDone('LIVE_ARENA_REFILL_GONE', 'That refill is not in the inbox.')
    // The item leaves the inbox along with the claim, so a second claim of it is refused.
    account.inbox = account.inbox.filter(({ ItemId }) => ItemId !== item.ItemId)
    account.stock.gain(resource.liveToken, item.Tokens, now)
  },
  'buy-shop-refill'(run, { maxGemRefills = 0 }) {
    const { account, now } = run
    const ledger = run.ledger<string[]>('CORVA_LIVE_ARENA_SHOP_HISTORY', 'refills.json', [])
    // The ledger holds one day for each refill bought. With today in it twice and maxGemRefills at
    // 2, 2 < 2 fails and the purchase is refused; without a maximum none is allowed.
    const bought = ledger.read().filter(day => day === utcDay(now)).length
    expect(bought < maxGemRefills, 'Enough refills were bought today.')
    // The check itself pays the gems, so it stands after the daily limit: a purchase over the
    // limit costs nothing.
    expect(spend(account, resource.gem, REFILL.gems, now), 'There are too few gems.')
    account.stock.gain(resource.liveToken, REFILL.tokens, now)
    ledger.change(days => void days.push(utcDay(now)))
    run.summary('live-arena-shop-refill', REFILL)
  },
  'find-opponent'({ client, account, now, game }) {
    const { invitation } = account.liveArena
    expect(client.screens.includes(LOBBY) && mayBattle(account, now), 'No ranked match can begin now.')
    // The game asks once before the first search.
    if (invitation.dontShowAgain) searchMatch(account, game.stepTime(), now)
    else invitation.isOpen = true
  },
  pick(run, step) {
    const match = matchOf(run, step, 'pick')
    const { isOurs, left } = turnOf(match)
    // The whole turn is picked at once: with two champions left to pick, a step that names one is
    // refused.
    expect(isOurs && left === step.championIds.length, 'It is not our turn for so many champions.')
    pickChampions(run.account, match, step.championIds, run.now)
  },
  ban(run, step) {
    const match = matchOf(run, step, 'ban')
    banChampion(run.account, match, slotOf(match.theirs, step), run.now)
  },
  leader(run, step) {
    const match = matchOf(run, step, 'leader')
    const slot = slotOf(match.ours, step)
    expect(slot !== match.slots.OurBannedSlot, 'That champion was banned.')
    chooseLeader(match, slot, run.now)
  },
  'enable-auto'(run, step) {
    switchToAuto(matchOf(run, step, 'battle'), run.now)
  },
  'finish-overlay'(run, { matchId }) {
    const { match } = run.account.liveArena
    // An abandoned match is named by its id, while finish below names an ordinary result by
    // setupId. Each refuses the other's kind.
    expect(match?.isAbandoned && match.id === matchId, 'No such result covers the draft.')
    run.account.liveArena.match = null
  },
  finish(run, { matchId }) {
    const { match } = run.account.liveArena
    expect(match?.phase === 'result' && !match.isAbandoned && match.setupId === matchId, 'No such result is open.')
    run.account.liveArena.match = null
  },
}

/** The match that was aimed at, as long as it stands where it stood then. */
function matchOf({ account }: Run, { matchId, revision }: LiveArenaStep, phase: Match['phase']): Match {
  const { match } = account.liveArena
  // Without a match the id is undefined and differs too, so this also covers null. A step aimed at
  // revision 4 is refused once the match is at 5.
  if (match?.id !== matchId || match.revision !== revision || match.phase !== phase)
    throw new NothingDone('LIVE_ARENA_MOVED_ON', 'The match has moved on.')
  return match
}

function slotOf(team: Match['ours'], { championIds: [id] }: LiveArenaStep): number {
  // Only the first champion named counts. With none named no slot is found, and the step is
  // refused.
  const slot = team.findIndex(({ InstanceId }) => InstanceId === id)
  expect(slot >= 0, 'That champion does not take part.')
  return slot
}

/**
 * The assertion narrows types as well: after a call the compiler takes the condition as true, so
 * callers use match without another null check.
 */
function expect(holds: unknown, sentence: string): asserts holds {
  if (!holds) throw new NothingDone('LIVE_ARENA_NOT_POSSIBLE', sentence)
}
