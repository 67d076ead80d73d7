import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, copyFileSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import { defaultScenario } from './default-scenario.ts'
import { type Scenario, writeScenario } from './scenario.ts'
import { GAME_DIGEST } from './snapshot.ts'

/** What the game plays the part of, under the names by which the core starts them. */
const programs = { listing: 'tasklist', scriptHost: 'powershell.exe', engine: 'Corvane.Engine.Cli.exe' }

interface SimulatedGame {
  /** What a core's environment needs to find this game in place of a real one. */
  environment: Record<string, string>
  port: number
  /** May be rewritten at any time; see `Scenario`. */
  scenarioFile: string
  /** One JSON object a line for every start and every request. */
  logFile: string
  stop(): Promise<void>
}

/**
 * On a machine that cannot run the game, this process meets a simulated one from now on.
 * An engine that the environment names is used as it is, and nothing is simulated.
 */
export async function simulateMissingGame(): Promise<void> {
  if (process.platform === 'win32' || process.env.CORVA_ENGINE_EXE_PATH) return
  const { environment, scenarioFile } = await startGame(defaultScenario)
  Object.assign(process.env, environment)
  console.log(`There is no game on this machine, so one is simulated; ${scenarioFile} says what happens in it.`)
}

/** Starts a simulated game that ends with this process at the latest. */
export async function startGame(scenario: Scenario): Promise<SimulatedGame> {
  const folder = mkdtempSync(join(tmpdir(), 'corvane-game-'))
  const scenarioFile = join(folder, 'scenario.json')
  writeScenario(scenarioFile, scenario)
  const programFolder = join(folder, 'programs')
  mkdirSync(programFolder)
  for (const name of Object.values(programs)) placeStandIn(join(programFolder, name))
  // The build of the game for which the engine's actions were made.
  mkdirSync(join(programFolder, 'layouts'))
  writeFileSync(join(programFolder, 'layouts', 'raid-action-profile.sha256'), `${GAME_DIGEST}\n`)

  const main = fileURLToPath(new URL('main.ts', import.meta.url))
  const game = spawn(process.execPath, [main, folder], { stdio: ['pipe', 'pipe', 'inherit'] })
  const ended = once(game, 'exit')
  const [port] = await Promise.race([once(createInterface(game.stdout), 'line'), ended.then(failToStart)])
  // Its programs look there, so that several games can be played by one process.
  writeFileSync(join(programFolder, 'port'), `${port}\n`)
  // The game must not hold up the end of this process.
  game.unref()
  for (const stream of [game.stdin, game.stdout]) (stream as unknown as { unref(): void }).unref()

  return {
    environment: {
      CORVA_ENGINE_EXE_PATH: join(programFolder, programs.engine),
      PATH: `${programFolder}${delimiter}${process.env.PATH}`,
    },
    port: Number(port),
    scenarioFile,
    logFile: join(folder, 'log.jsonl'),
    async stop() {
      game.ref()
      game.stdin.end()
      await ended
    },
  }
}

function placeStandIn(path: string): void {
  copyFileSync(new URL('stand-in.sh', import.meta.url), path)
  chmodSync(path, 0o755)
}

function failToStart(): never {
  throw new Error('The simulated game did not start.')
}
