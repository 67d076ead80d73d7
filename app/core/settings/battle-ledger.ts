import { oneOf } from '../../shared/shape.ts'
import { lastMidnight } from '../../shared/time.ts'
import { EngineLedger, type TickCount, tickCountAt } from './engine-ledger.ts'

const MAX_BYTES = 2 ** 24
const MAX_BATTLES = 4096

export const battleResult = oneOf(1, 2, 3)

/** What the engine writes of every battle in an area whose stages it replays. */
export interface ReplayedBattle {
  day: TickCount
  startRequested: boolean
  finish?: { battleId: string; stageId: number } | null
  target?: { stage: { stageId: number } }
}

/** The battles that the engine fought for each account, in "<accountId>.battle.json". */
export class BattleLedger<Battle extends ReplayedBattle> {
  readonly #battles: EngineLedger<Battle[]>

  constructor(root: string) {
    this.#battles = new EngineLedger(root, '.battle.json', { maxBytes: MAX_BYTES })
  }

  /** Whether a battle that began today has ended on its stage and is still `unsettled`. */
  hasPendingFinish(accountId: number, now: number, unsettled: (battle: Battle) => boolean): boolean {
    const today = tickCountAt(lastMidnight(now))
    const isPending = (battle: Battle) => battle.day === today && hasFinished(battle) && unsettled(battle)
    return this.#battles.ask(accountId, battles => battles.length <= MAX_BATTLES && battles.some(isPending)) ?? false
  }
}

function hasFinished({ startRequested, finish, target }: ReplayedBattle): boolean {
  const ended = startRequested === true && typeof finish?.battleId === 'string' && finish.battleId !== ''
  return ended && finish.stageId === target?.stage?.stageId
}
