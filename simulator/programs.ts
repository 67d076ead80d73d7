import { setTimeout as wait } from 'node:timers/promises'
import { runSingleAction, serveActions } from './action-engine.ts'
import { commands, runCommand } from './commands.ts'
import type { Game } from './game/game.ts'
import type { GameLog } from './log.ts'
import { openObserver, portOf } from './observer.ts'
import type { Departure } from './scenario.ts'
import type { StandIn } from './stand-in.ts'

/** How often a running observer looks whether it is to go on. */
const WATCH_INTERVAL = 200

/** Not a program, but a test that looks into the account with this id. */
export const LOOK = 'look'

/** Plays one started program until it ends. */
export async function play(standIn: StandIn, game: Game, log: GameLog): Promise<void> {
  const { program, args, variables } = standIn.start
  if (program === LOOK) {
    const account = game.account(Number(args[0]))
    return standIn.exitWith(JSON.stringify({ ...account, spent: account?.stock.spent }))
  }
  const { name, pid } = identify(program, args)
  log.write('start', { name, pid, args, variables })
  standIn.gone.addEventListener('abort', () => log.write('end', { name, pid }))
  const departure = game.departure(name, pid)
  if (departure.never) return
  if (departure.afterMs) await wait(departure.afterMs)
  const command = commands[name]
  if (departsWholly(departure)) depart(standIn, departure)
  else if (name === 'desktop-action') await runSingleAction(standIn, game, log)
  else if (pid === null) listProcesses(standIn, game)
  else if (name === 'attach') attach(standIn, game, pid)
  else if (name === 'observe') await observe(standIn, game, log, pid)
  else if (name === 'action-host') await hostActions(standIn, game, log, pid)
  else if (command) await runCommand(command, game, standIn)
  else standIn.fail(`The simulated game has no "${args[0]}".`)
}

/** The name under which a scenario speaks of a program, and the client that it is for. */
function identify(program: string, args: string[]): { name: string; pid: number | null } {
  if (program === 'tasklist') return { name: 'tasklist', pid: null }
  // Its request says for which client it is.
  if (args[0] === '--desktop-action') return { name: 'desktop-action', pid: null }
  if (program === 'powershell.exe') return { name: 'attach', pid: Number(args[args.indexOf('-ClientPid') + 1]) }
  return { name: (args[0] ?? '').replace('--', ''), pid: Number(args[1]) }
}

function departsWholly({ prints, complains, exit }: Departure): boolean {
  return prints !== undefined || complains !== undefined || exit !== undefined
}

function depart(standIn: StandIn, { prints, complains, exit }: Departure): void {
  if (prints !== undefined) standIn.print(prints)
  if (complains !== undefined) standIn.complain(complains)
  if (exit !== undefined) standIn.exit(exit)
}

function listProcesses(standIn: StandIn, game: Game): void {
  const clients = game.clients()
  for (const { pid } of clients) standIn.print(`"Raid.exe","${pid}","Console","1","1,482,716 K"\r`)
  if (clients.length === 0) standIn.print('INFO: No tasks are running which match the specified criteria.\r')
  standIn.exit(0)
}

function attach(standIn: StandIn, game: Game, pid: number): void {
  if (game.client(pid)) {
    standIn.print(`PID ${pid}: attached to the simulated game.`)
    standIn.exit(0)
  } else standIn.fail(`PID ${pid}: no such game client.`)
}

/** Serves its client's legs for as long as the client runs and nobody ends the observer. */
async function observe(standIn: StandIn, game: Game, log: GameLog, pid: number): Promise<void> {
  if (!game.client(pid)) return standIn.exit(0)
  const server = await openObserver(pid, game, log)
  const close = () => {
    server.close()
    server.closeAllConnections()
  }
  if (standIn.gone.aborted) return close()
  standIn.gone.addEventListener('abort', close)
  endWithClient(standIn, game, 'observe', pid)
  standIn.print(`HOST_READY ${portOf(server)}`)
}

/** Carries out its client's actions under the same conditions. */
async function hostActions(standIn: StandIn, game: Game, log: GameLog, pid: number): Promise<void> {
  endWithClient(standIn, game, 'action-host', pid)
  await serveActions(standIn, game, log, pid)
}

/** A program that lives on ends with its client, or when the scenario says so. */
function endWithClient(standIn: StandIn, game: Game, name: string, pid: number): void {
  if (standIn.gone.aborted) return
  const watch = setInterval(() => {
    const exitCode = game.departure(name, pid).exit ?? (game.client(pid) ? null : 0)
    if (exitCode !== null) standIn.exit(exitCode)
  }, WATCH_INTERVAL)
  standIn.gone.addEventListener('abort', () => clearInterval(watch))
}
