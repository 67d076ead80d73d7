import { fork } from 'node:child_process'
import { once } from 'node:events'
import { parseArgs } from 'node:util'
import { startClock } from '../tests/day/start-clock.ts'
import { needBrowser } from './need-browser.ts'
import { buildPage } from './page.ts'
import { stop } from './work.mjs'

/**
 * Plays a day of five accounts in minutes and says what became of it: Sunday the 31st of May, after which a new day, a
 * new week and a new month begin at once.
 */
const { values } = parseArgs({
  allowNegative: true,
  options: {
    from: { type: 'string', default: '08:00' },
    hours: { type: 'string', default: '24' },
    /** By so many seconds the game is late to show what any command did. */
    late: { type: 'string', default: '0' },
    /** Times as fast as real time, if the machine can. */
    speed: { type: 'string', default: '100' },
    /** The window is open beside it, unless `--no-window` is given. */
    window: { type: 'boolean', default: true },
  },
})

if (!process.send) {
  if (values.window) await Promise.all([buildPage(), needBrowser()]).catch(stop)
  // In a process of its own, which holds the core as it is in use, and nothing of what was needed before.
  const execArgv = [...process.execArgv, '--max-semi-space-size=8']
  const [exitCode] = await once(fork(import.meta.filename, process.argv.slice(2), { execArgv }), 'exit')
  process.exit(exitCode ?? 1)
}
process.on('disconnect', () => process.exit(1))

const speed = await startClock(`2026-05-31T${values.from}Z`, Number(values.speed))

const { playDay } = await import('../tests/day/play-day.ts')
const { dayTable } = await import('../tests/day/day-table.ts')
const { rules } = await import('../tests/day/rules.ts')
const { hours, late, window: hasWindow } = values
const day = await playDay({ hours: Number(hours), lateMs: 1000 * Number(late), hasWindow })
for (const account of day.accounts) console.log(`\n${dayTable(account)}`)
console.log()
for (const { name, comparesHours, faults } of rules) {
  if (comparesHours && day.costs.length < 2) continue
  const found = faults(day)
  console.log(`${found.length > 0 ? '✖' : '✔'} ${name}`)
  for (const fault of found) console.log(`    ${fault}`)
  if (found.length > 0) process.exitCode = 1
}
if (day.costs.length > 0) {
  console.log('\nMemory after each hour, and without the day’s runs, in MB')
  for (const part of ['core', 'page', 'resident'] as const) {
    const sizes = day.costs.map(({ memory }) => ((memory[part] ?? 0) / 2 ** 20).toFixed(1))
    console.log(`  ${part}: ${sizes.join(', ')}`)
  }
}
const reached = Math.round(speed())
const isSlower = reached < 0.9 * Number(values.speed)
console.log(`Time ran ${reached} times as fast as real time.`)
if (isSlower) console.log(`The machine could not keep up with ${values.speed}, so time waited for it.`)
process.exit()
