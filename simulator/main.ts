import { rmSync } from 'node:fs'
import { Game } from './game/game.ts'
import { GameLog } from './log.ts'
import { portOf } from './observer.ts'
import { play } from './programs.ts'
import { ScenarioFile } from './scenario.ts'
import { serveStandIns } from './stand-in.ts'

/**
 * The process of one simulated game. It lives as long as its standard input is open: whatever way the process ends
 * that started it, the game ends with it and takes its folder along.
 */
const folder = process.argv[2] as string
const log = new GameLog(`${folder}/log.jsonl`)
const scenario = new ScenarioFile(`${folder}/scenario.json`, reason => log.write('broken-scenario', { reason }))
const now = () => {
  const { time, aheadMs = 0 } = scenario.current()
  return time ?? Date.now() + aheadMs
}
const game = new Game(() => scenario.current(), now)

const server = await serveStandIns(standIn => {
  play(standIn, game, log).catch(error => {
    log.write('fault', { reason: String(error.stack) })
    standIn.fail(`The simulated game failed: ${error.message}`)
  })
})

// A key press or a closed terminal that ends the application reaches this process too; its end is up to the application.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => {})
process.stdin.resume().on('close', () => {
  rmSync(folder, { recursive: true, force: true })
  process.exit()
})
console.log(portOf(server))
