import { globSync } from 'node:fs'
import { needBrowser } from './need-browser.ts'
import { buildPage } from './page.ts'
import { stop } from './work.mjs'

/** What the function `bench` of a `name.bench.ts` answers: costs, where possible as multiples of unavoidable ones. */
interface Measurement {
  name: string
  ratio: number
  /** Infinite for a cost that is only shown. */
  atMost: number
}

await Promise.all([buildPage(), needBrowser()]).catch(stop)

const rows = [rowOf('measured', 'at most', '')]
for (const file of globSync(['app/**/*.bench.ts', 'tests/*.bench.ts']).sort()) {
  const { bench }: { bench: () => Promise<Measurement[]> } = await import(`../${file}`)
  const measurements = await bench().catch(error => {
    console.error(`${file}:`, error)
    process.exitCode = 1
    return []
  })
  for (const { name, ratio, atMost } of measurements) {
    const missed = !(ratio <= atMost)
    rows.push(rowOf(ratio.toFixed(2), Number.isFinite(atMost) ? String(atMost) : '', missed ? `${name}: MISSED` : name))
    if (missed) process.exitCode = 1
  }
}
console.log(rows.join('\n'))

function rowOf(measured: string, atMost: string, name: string): string {
  return `${measured.padStart(9)}  ${atMost.padStart(7)}  ${name}`
}
