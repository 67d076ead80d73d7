import { needBrowser } from './browser.ts'
import { buildPage } from './page.ts'
import { stop } from './work.mjs'

await Promise.all([buildPage(), needBrowser()]).catch(stop)
await import('../app/core/main.ts')
