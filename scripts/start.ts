import { readRunMode, refusalOf } from '../app/core/host/run-mode.ts'
import { simulateMissingGame } from '../simulator/environment.ts'
import { needBrowser } from './need-browser.ts'
import { buildPage } from './page.ts'
import { stop } from './work.mjs'

const switches = process.argv.slice(2)
const refusal = refusalOf(switches) ?? switchTakenByNpm()
if (refusal) stop(new Error(refusal))

const { demo } = readRunMode(switches, process.env, false)
await Promise.all([buildPage(), needBrowser(), demo || simulateMissingGame()]).catch(stop)
await import('../app/core/main.ts')

/** `npm start --demo` without the two dashes would start for real: npm keeps the switch. */
function switchTakenByNpm(): string | null {
  const isTaken = ['demo', 'smoke', 'acceptance_script'].some(name => `npm_config_${name}` in process.env)
  return isTaken ? 'Switches go behind two dashes, as in: npm start -- --demo' : null
}
