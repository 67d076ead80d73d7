import { randomUUID } from 'node:crypto'
import { closeSync, fstatSync, openSync, readSync, statSync } from 'node:fs'
import { connect } from 'node:net'
import { text } from 'node:stream/consumers'
import type { EngineRequest } from './actions/engine-request.ts'
import { startGame } from './environment.ts'
import type { Account } from './game/account.ts'
import { LOOK } from './programs.ts'
import { type ActionFault, type Patch, patched, type Scenario, writeScenario } from './scenario.ts'

/**
 * A simulated game for tests and benches:
 *
 *     const game = await startTestGame({ clients: 20 })
 *     const core = spawn(node, ['app/core/main.ts'], { env: { ...process.env, ...game.env } })
 *     game.change({ clients: { 7001: { answers: { state: { afterMs: 3000 } } } } })  // answers late from now on
 *     game.change({ clients: { 7001: { answers: null }, 7002: null } })              // as before; 7002 has ended
 *     game.log().filter(line => line.event === 'request' && line.pid === 7001)
 *
 *     game.spoil({ action: 'gem-mine', exit: 3 })    // the next gem-mine run is refused; see `ActionFault`
 *     game.requests(7001).map(({ text }) => text)    // what the engine was asked to do, exactly as it arrived
 *     (await game.account(70_001)).stock[resource.energy]
 *
 *     await game.stop()
 *
 * Client n has the pid 7000 + n and the account 70000 + n. `Scenario` tells all that can be changed.
 */
export interface TestGame {
  env: Record<string, string>
  /** Holds for every question that is asked after it: what is not named stays, what is null goes. */
  change(patch: Patch<Scenario>): void
  log(): LogLine[]
  /** Makes the next run go wrong that fits the fault and has not begun yet. The answer takes the fault back. */
  spoil(fault: ActionFault): () => void
  /** The requests for actions that reached the engine, oldest first; of one client when it is named. */
  requests(pid?: number): ReceivedRequest[]
  /** An account as it stands now, with its stock by resource type. */
  account(id: number): Promise<AccountRecord>
  stop(): Promise<void>
}

export type AccountRecord = Omit<Account, 'stock' | 'chance'> & {
  stock: Record<number, number>
  /** All that it ever paid, by resource type. */
  spent: Record<number, number>
}

interface ReceivedRequest {
  at: string
  pid: number
  carrier: 'host' | 'one-shot'
  /** What stood on the standard input, with the line end that a host's request has. */
  text: string
  message: EngineRequest
}

export interface LogLine {
  at: string
  /** `report`: an action is over, because the engine has told its end or is gone. */
  event: 'start' | 'end' | 'request' | 'action' | 'report' | 'broken-scenario' | 'fault'
  pid?: number | null
  /** The program that started or ended, by its name in a scenario. */
  name?: string
  args?: string[]
  /** What its environment told it as an engine. */
  variables?: Record<string, string>
  leg?: string
  query?: string
  /** What the engine said of an action in the end. */
  exit?: number | string
  /** How late the game shows what the action has done. */
  effectAfterMs?: number
  /** Whether that took anything from the account. */
  hasPaid?: boolean
  /** How an action reached the engine, and its request. */
  carrier?: 'host' | 'one-shot'
  text?: string
  reason?: string
}

export interface TestGameOptions {
  /** How many clients run, each with its own account; 1 unless given. */
  clients?: number
  /** How many champions each account owns. */
  champions?: number
  /** What else differs from the start. */
  scenario?: Patch<Scenario>
}

export async function startTestGame(options: TestGameOptions = {}): Promise<TestGame> {
  let scenario = patched(createScenario(options), options.scenario ?? {})
  const game = await startGame(scenario)
  const change = (patch: Patch<Scenario>) => {
    scenario = patched(scenario, patch)
    writeScenario(game.scenarioFile, scenario)
  }
  const log = followLog(game.logFile)
  return {
    env: game.environment,
    change,
    log,
    spoil(fault) {
      const id = randomUUID()
      change({ faults: { [id]: fault } })
      return () => change({ faults: { [id]: null } })
    },
    requests: pid =>
      log()
        .filter(line => line.event === 'action' && (pid === undefined || line.pid === pid))
        .map(({ at, pid, carrier, text = '' }) => ({
          at,
          pid,
          carrier,
          text,
          message: JSON.parse(text),
        })) as ReceivedRequest[],
    account: id => lookAt(id, game.port),
    stop: game.stop,
  }
}

function createScenario({ clients = 1, champions = 600 }: TestGameOptions): Scenario {
  const scenario: Scenario = { clients: {}, accounts: {} }
  for (let number = 1; number <= clients; number++) {
    scenario.clients[7000 + number] = { account: 70_000 + number }
    scenario.accounts[70_000 + number] = { name: `Account ${number}`, level: 60, champions }
  }
  return scenario
}

/** Answers with all lines so far. Tests ask again and again, so each line is read once. */
function followLog(file: string): () => LogLine[] {
  let log: LogLine[] = []
  let known = 0
  return () => {
    // A long log is begun anew.
    if (statSync(file).size < known) [log, known] = [[], 0]
    const bytes = bytesFrom(file, known)
    // The last line may still be on its way.
    const end = bytes.lastIndexOf('\n') + 1
    known += end
    const lines = bytes.subarray(0, end).toString().split('\n').slice(0, -1)
    log = [...log, ...lines.map(line => JSON.parse(line))]
    return log
  }
}

function bytesFrom(file: string, start: number): Buffer {
  const handle = openSync(file, 'r')
  const bytes = Buffer.alloc(Math.max(0, fstatSync(handle).size - start))
  const length = readSync(handle, bytes, 0, bytes.length, start)
  closeSync(handle)
  return bytes.subarray(0, length)
}

/** Speaks to the game as a started program does, and reads the one document that it answers. */
async function lookAt(accountId: number, port: number): Promise<AccountRecord> {
  const socket = connect(port, '127.0.0.1')
  socket.write([LOOK, 1, accountId, 0, ''].join('\0'))
  const answer = await text(socket)
  return JSON.parse(answer.slice(answer.indexOf('\n')))
}
