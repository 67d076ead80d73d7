import { PlayedDay, sampleRun } from './support/played-day.ts'
import { openBrowser, openWindow, sampleClients } from './support/window-page.ts'

const RUNS = 450
const OUTPUT_LENGTH = 64_000
/** Time for whatever a press leaves for later. */
const REST_MS = 1000

/** A log as long as they get, as the operator goes through it. */
export async function bench() {
  const output = 'classic-arena-navigation: one more step\n'.repeat(OUTPUT_LENGTH / 40)
  const runs = Array.from({ length: RUNS }, (_, index) =>
    sampleRun(`run ${index}`, { output: `${output}gem-mine: number ${index}` }),
  )
  const core = new PlayedDay(sampleClients(1))
  core.answers.getActionsSnapshot = (since: number | null) =>
    since === 1 ? { version: 1, changed: false } : { version: 1, changed: true, runs }
  const browser = await openBrowser()
  try {
    const page = await openWindow(browser, core)
    const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
    await button(/^Latest activity: /).waitFor()
    await page.evaluate(watch)
    /** The longest time, in ms, for which the page did not answer. */
    const pauseAt = async (step: () => Promise<unknown>) => {
      await page.evaluate('tasks = [0]')
      await step()
      await page.waitForTimeout(REST_MS)
      return Number(await page.evaluate('Math.max(...tasks)'))
    }
    const verbosity = page.getByLabel('Verbosity')
    const opening = await pauseAt(() => button('Open Actions log').click())
    const changes = [await pauseAt(() => verbosity.selectOption('Diagnostic'))]
    const scrolling = await pauseAt(() => page.evaluate(scroll))
    const growing = [await pauseAt(() => button('Show older runs (250 remaining)').click())]
    growing.push(await pauseAt(() => button('Show older runs (50 remaining)').click()))
    changes.push(await pauseAt(() => verbosity.selectOption('Extended')))
    return [
      { name: `Longest pause while a log of ${RUNS} long runs opens, in ms`, ratio: opening, atMost: 100 },
      { name: 'While its verbosity changes', ratio: Math.max(...changes), atMost: 100 },
      { name: 'While it scrolls', ratio: scrolling, atMost: 50 },
      { name: 'While it shows older runs', ratio: Math.max(...growing), atMost: 100 },
    ]
  } finally {
    await browser.close()
  }
}

/** Both run in the page. Tasks of less than 50 ms are not told. */
const watch = `
  globalThis.tasks = [0]
  new PerformanceObserver(list => tasks.push(...list.getEntries().map(task => task.duration))).observe({ type: 'longtask' })`

const scroll = `(async () => {
  const panel = document.getElementById('client-panel')
  for (let frame = 0; frame < 120; frame++) {
    panel.scrollBy(0, 200)
    await new Promise(requestAnimationFrame)
  }
})()`
