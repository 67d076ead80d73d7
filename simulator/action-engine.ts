import { readRequest } from './actions/engine-request.ts'
import { perform, type Report } from './actions/perform.ts'
import type { Game } from './game/game.ts'
import type { GameLog } from './log.ts'
import type { StandIn } from './stand-in.ts'

/** A request as it arrived, and how. */
interface Order {
  pid: number
  carrier: 'host' | 'one-shot'
  text: string
}

const KILLED: Report = { exit: 'killed', fault: {} }

/** Carries out one action after the other for one client, each a line of the standard input. */
export async function serveActions(standIn: StandIn, game: Game, log: GameLog, pid: number): Promise<void> {
  standIn.print(`ACTION_HOST_READY ${pid}`)
  for (let text = await standIn.readLine(); text !== null; text = await standIn.readLine()) {
    const report = await carryOut(standIn, game, log, { pid, carrier: 'host', text })
    const isTold = await conclude(standIn, report, `ACTION_HOST_RESULT ${report.exit}`)
    log.write('report', { pid, ...endOf(report) })
    if (!isTold) return standIn.exit(1)
  }
  standIn.exit(0)
}

/** Carries out the one action that stands on the standard input. */
export async function runSingleAction(standIn: StandIn, game: Game, log: GameLog): Promise<void> {
  const text = await standIn.readInput()
  const pid = Number(/"pid":(\d+)/.exec(text)?.[1])
  const report = await carryOut(standIn, game, log, { pid, carrier: 'one-shot', text })
  await conclude(standIn, report)
  log.write('report', { pid, ...endOf(report) })
  standIn.exit(Number(report.exit) || 0)
}

function carryOut(standIn: StandIn, game: Game, log: GameLog, order: Order): Promise<Report> {
  const report = act(standIn, game, order)
  // Only now: whoever reads of it may take its fault out of the scenario, and it has to be met by then.
  log.write('action', order)
  return report
}

async function act(standIn: StandIn, game: Game, order: Order): Promise<Report> {
  try {
    const request = readRequest(order.text)
    const client = game.client(request.pid)
    if (!client || request.pid !== order.pid || client.startedUtc !== request.startedUtc)
      throw new Error(`PID ${request.pid} is not the game process that was meant.`)
    if (client.account?.id !== request.accountId)
      throw new Error(`PID ${request.pid} does not show account ${request.accountId}.`)
    const performed = perform({ game, client, account: client.account, request, engine: standIn })
    // A battle goes on without its engine.
    const report = await Promise.race([performed, standIn.ended.then(() => KILLED)])
    await game.holdBack(report.fault, 'afterMs')
    return report
  } catch (error) {
    standIn.complain(`Refused: ${(error as Error).message}`)
    return { exit: 2, fault: {} }
  }
}

function endOf({ exit, hasPaid, fault: { effect, effectAfterMs } }: Report) {
  return { exit, ...(effect === 'late' && { effectAfterMs, hasPaid }) }
}

/** Prints the last lines of a run; false when it breaks off amid them. */
async function conclude(standIn: StandIn, { outcome, fault }: Report, result?: string): Promise<boolean> {
  const { report } = fault
  if (report === 'dies') standIn.die()
  if (report === 'dies' || report === 'never') {
    await standIn.ended
    return false
  }
  const lines = [outcome, result].filter(line => line !== undefined)
  const half = report === 'half' ? lines.pop() : undefined
  for (const line of lines) for (let times = report === 'twice' ? 2 : 1; times > 0; times--) standIn.print(line)
  if (half) standIn.write(half.slice(0, half.length / 2))
  return report !== 'half'
}
