import { globSync } from 'node:fs'
import { needBrowser } from './browser.ts'
import { buildPage } from './page.ts'
import { stop } from './work.mjs'

/** What the function `bench` of a `name.bench.ts` answers: a cost as a multiple of one that cannot be avoided. */
interface Measurement {
  name: string
  ratio: number
  atMost: number
}

await Promise.all([buildPage(), needBrowser()]).catch(stop)

const rows: Record<string, object> = {}
for (const file of globSync('app/**/*.bench.ts').sort()) {
  const { bench }: { bench: () => Promise<Measurement[]> } = await import(`../${file}`)
  for (const { name, ratio, atMost } of await bench()) {
    const missed = !(ratio <= atMost)
    rows[name] = { ratio: Number(ratio.toFixed(2)), 'at most': atMost, target: missed ? 'missed' : 'met' }
    if (missed) process.exitCode = 1
  }
}
console.table(rows)
