import { readRunMode } from '../app/core/host/run-mode.ts'
import { simulateMissingGame } from '../simulator/environment.ts'
import { needBrowser } from './need-browser.ts'
import { buildPage } from './page.ts'
import { stop } from './work.mjs'

const { demo } = readRunMode(process.argv.slice(2), process.env, false)
await Promise.all([buildPage(), needBrowser(), demo || simulateMissingGame()]).catch(stop)
await import('../app/core/main.ts')
