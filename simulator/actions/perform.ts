/*
 * Plays one action on an account and reports its end, with whatever fault the scenario sets for
 * the request. The fault can work in two places: on the report, through its exit, error or
 * channel, and on the account, through its effect. For an effect the action is played on a copy or
 * on another account, and settle then decides what reaches the real one. The two are independent,
 * so a run may report failure though its work was done.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { type Account, catchUp, copyAccount } from '../game/account.ts'
import type { Game } from '../game/game.ts'
import type { ActionFault } from '../scenario.ts'
import { actions } from './actions.ts'
import { type ActionFailure, Run, type RunFacts } from './run.ts'

/** How a run ended. */
export interface Report {
  exit: number | string
  /** The line that tells its outcome. */
  outcome?: string
  /** The account has less of something than before. */
  hasPaid?: boolean
  /** What still goes wrong with the report itself. */
  fault: ActionFault
}

/** Plays an action as the scenario wants it to go. */
export async function perform(facts: RunFacts): Promise<Report> {
  const { game, client, request, engine } = facts
  const fault = game.faultOf(request)
  const { channel, error, exit } = fault
  const failure = channel ?? error
  if (fault.prints) engine.print(fault.prints)
  if (fault.losesClient) client.hasEnded = true
  // This is not awaited, so the engine can die while the action is still being played.
  if (fault.diesAfterMs !== undefined) wait(fault.diesAfterMs).then(() => engine.die())
  // A refusal does not touch the account, so the action is not played at all. If the fault names
  // an effect it is played nonetheless, and only the report tells of a refusal.
  const isRefused = (channel || exit === 2 || exit === 3) && !fault.effect
  const played = isRefused ? { exit: 3 } : await play(facts, fault)
  if (!failure) return { ...played, exit: exit ?? played.exit, fault }
  const kind = channel ? 'channel-control' : 'outcome'
  const outcome = frame(kind, { action: request.action, error: failure })
  // The fault's own exit comes first: a channel fault with exit 2 ends with 2, and without an exit
  // with 3.
  return { exit: exit ?? (channel ? 3 : 1), outcome, fault }
}

async function play(facts: RunFacts, fault: ActionFault): Promise<Omit<Report, 'fault'>> {
  const { action } = facts.request
  const { account, settle } = actorOf(facts.game, facts.account, fault)
  const run = new Run({ ...facts, account })
  const before = account.stock.copy().entries()
  // Called only after the action, and compares with the stock copied before it: 10 energy that
  // became 9 counts as paid, a gain does not.
  const hasPaid = () => before.some(([type, amount]) => account.stock.amount(type) < amount)
  try {
    const result = await actions[action](run)
    return {
      exit: 0,
      hasPaid: hasPaid(),
      ...(result && { outcome: frame('outcome', { action: run.outcomeName, result }) }),
    }
  } catch (error) {
    // An error without a code or exit of its own, such as a plain Error, ends as ACTION_FAILED
    // with exit 1.
    const { code = 'ACTION_FAILED', exit = 1, message } = error as ActionFailure
    run.print(`${code}: ${message}`)
    const outcome = frame('outcome', { action: run.outcomeName, error: { code, message } })
    return { exit, hasPaid: hasPaid(), outcome }
  } finally {
    // A failed action is settled too, since it may have paid before it threw.
    settle()
  }
}

function frame(kind: string, value: object): string {
  return `desktop-action: ${kind}|${JSON.stringify(value)}`
}

/** Whom the action plays for, and what becomes of the account afterwards. */
function actorOf(game: Game, account: Account, fault: ActionFault): { account: Account; settle: () => void } {
  const copy = copyAccount(account)
  switch (fault.effect) {
    case undefined:
      return { account, settle: () => {} }
    case 'none':
      return { account: copy, settle: () => {} }
    case 'cost': {
      const before = account.stock.copy()
      // What the copy lost is paid on the real account, while the rest of the action's work stays
      // on the copy.
      return { account: copy, settle: () => account.stock.payLike(before, copy.stock, game.now()) }
    }
    case 'late': {
      const before = copyAccount(account)
      const settle = async () => {
        if (fault.costAfterMs !== undefined) {
          await game.holdBack(fault, 'costAfterMs')
          // The baseline pays as well, so that catchUp finds this cost already settled and does
          // not charge it again. The account has to come first, because the second round changes
          // the very stock that both are measured against.
          for (const { stock } of [account, before]) stock.payLike(before.stock, copy.stock, game.now())
        }
        await game.holdBack(fault, 'effectAfterMs', 1000)
        catchUp(account, before, copy, game.now())
      }
      // The settling goes on in the background, so the report is out before the effect shows.
      return { account: copy, settle: () => void settle() }
    }
    case 'elsewhere':
      return { account: game.accounts().find(({ id }) => id > account.id) ?? copy, settle: () => {} }
  }
}
