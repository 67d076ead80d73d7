import { readFileSync } from 'node:fs'
import { startGame } from './environment.ts'
import { type Patch, patched, type Scenario, writeScenario } from './scenario.ts'

/**
 * A simulated game for tests and benches:
 *
 *     const game = await startTestGame({ clients: 20 })
 *     const core = spawn(node, ['app/core/main.ts'], { env: { ...process.env, ...game.env } })
 *     game.change({ clients: { 7001: { answers: { state: { afterMs: 3000 } } } } })  // answers late from now on
 *     game.change({ clients: { 7001: { answers: null }, 7002: null } })              // as before; 7002 has ended
 *     game.log().filter(line => line.event === 'request' && line.pid === 7001)
 *     await game.stop()
 *
 * Client n has the pid 7000 + n and the account 70000 + n. `Scenario` tells all that can be changed.
 */
export interface TestGame {
  env: Record<string, string>
  /** Holds for every question that is asked after it: what is not named stays, what is null goes. */
  change(patch: Patch<Scenario>): void
  log(): LogLine[]
  stop(): Promise<void>
}

export interface LogLine {
  at: string
  event: 'start' | 'end' | 'request' | 'broken-scenario' | 'fault'
  pid?: number | null
  /** The program that started or ended, by its name in a scenario. */
  name?: string
  args?: string[]
  /** What its environment told it as an engine. */
  variables?: Record<string, string>
  leg?: string
  query?: string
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
  return {
    env: game.environment,
    change(patch) {
      scenario = patched(scenario, patch)
      writeScenario(game.scenarioFile, scenario)
    },
    log: () => readLog(game.logFile),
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

function readLog(file: string): LogLine[] {
  const lines = readFileSync(file, 'utf8').split('\n')
  return lines.slice(0, -1).map(line => JSON.parse(line))
}
