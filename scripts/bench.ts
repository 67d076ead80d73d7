import { fork } from 'node:child_process'
import { once } from 'node:events'
import { globSync } from 'node:fs'
import { needBrowser } from './need-browser.ts'
import { buildPage } from './page.ts'
import { stop } from './work.mjs'

/** What the function `bench` of a `name.bench.ts` answers: costs, where possible as multiples of unavoidable ones. */
interface Measurement {
  name: string
  /** Null for infinity, which does not reach another process. */
  ratio: number | null
  /** The same for a cost that is only shown. */
  atMost: number | null
}

const chosen = process.argv.slice(2)

if (process.send && chosen.length > 0) {
  const { bench } = await import(`../${chosen[0]}`)
  process.send(await bench(), () => process.exit())
} else {
  const files = globSync(chosen.length > 0 ? chosen : ['app/**/*.bench.ts', 'tests/*.bench.ts']).sort()
  if (files.length < chosen.length) stop(new Error(`No measurement at all of these: ${chosen.join(' ')}`))
  await Promise.all([buildPage(), needBrowser()]).catch(stop)
  const rows = [rowOf('measured', 'at most', '')]
  for (const file of files) for (const measurement of await measure(file)) rows.push(judge(measurement))
  console.log(rows.join('\n'))
}

/** In a process of its own: what one leaves in the memory must not slow down the next. */
async function measure(file: string): Promise<Measurement[]> {
  const child = fork(import.meta.filename, [file])
  let measurements: Measurement[] = []
  child.on('message', answer => {
    measurements = answer as Measurement[]
  })
  const [exitCode] = await once(child, 'exit')
  if (exitCode !== 0) process.exitCode = 1
  return measurements
}

function judge({ name, ratio, atMost }: Measurement): string {
  const missed = atMost !== null && !(ratio !== null && ratio <= atMost)
  if (missed) process.exitCode = 1
  return rowOf(ratio?.toFixed(2) ?? '–', String(atMost ?? ''), missed ? `${name}: MISSED` : name)
}

function rowOf(measured: string, atMost: string, name: string): string {
  return `${measured.padStart(9)}  ${atMost.padStart(7)}  ${name}`
}
