import assert from 'node:assert/strict'
import { suite, type TestContext, test } from 'node:test'
import type { CDPSession, Page } from 'playwright-core'
import { areas } from '../app/shared/areas.ts'
import { RUN_ORDER_AREAS } from '../app/shared/run-order.ts'
import { faintestWords } from './support/contrast.ts'
import { until } from './support/corvane.ts'
import { DemoCore } from './support/demo-core.ts'
import { PlayedCore, sampleClients, windowsForTests } from './support/window-page.ts'

const openWindow = windowsForTests()

suite('The looks of the window', { concurrency: 3 }, () => {
  test('Words on pictures can be read, however wide their pane is', async t => {
    const { page, button } = await openDemo(t)
    const faint: string[] = []
    async function look(head: string, width: number) {
      await page.setViewportSize({ width, height: 400 })
      const { text, contrast } = await faintestWords(page, head)
      if (contrast < 4.5) faint.push(`${head} at ${width} px: “${text}” ${contrast.toFixed(1)} : 1`)
    }
    await picturesOf(page)
    for (const width of [1440, 1081]) await look('.pane-head', width)
    for (const width of [1440, 1081, 561]) await look('.board-head', width)
    for (const area of RUN_ORDER_AREAS) {
      await page.setViewportSize({ width: 1440, height: 400 })
      await button(area).click()
      await page.locator(`[data-area-id="${areas[area].slug}"]`).waitFor()
      await picturesOf(page)
      // The pane is 634, 476 and 337 px wide.
      for (const width of [1440, 1081, 561]) await look(`[data-area-id="${areas[area].slug}"] .editor-head`, width)
      await page.keyboard.press('Escape')
    }
    assert.deepEqual(faint, [])
  })

  test('Nothing reaches beyond a narrow pane, where it would be cut', async t => {
    const { core, page, button } = await openDemo(t)
    const time = new Date().toISOString()
    const squad = [1, 2, 3, 4].map(champion => champion * 1000)
    const battle = { attemptId: 'one', result: 'win', opponentId: 7, opponentName: 'Somebody', clanName: 'Some clan' }
    const played = { opponentTeamsPower: 1_144_000, teamChampionIds: [squad, squad, squad] }
    core.answers.getTagArenaHistory = () => [{ ...battle, ...played, startedAt: time, finishedAt: time }]
    const editor = page.locator('.area-editor')
    const cut: string[] = []
    async function look(width: number) {
      await page.setViewportSize({ width, height: 700 })
      const found = await page.evaluate<string[]>(wordsBeyond)
      cut.push(...found.map(words => `${width} px: ${words}`))
    }
    for (const area of RUN_ORDER_AREAS) {
      await page.setViewportSize({ width: 1440, height: 700 })
      await button(area).click()
      await page.locator(`[data-area-id="${areas[area].slug}"]`).waitFor()
      for (const width of [1081, 561]) await look(width)
      await page.keyboard.press('Escape')
    }
    await page.setViewportSize({ width: 1081, height: 700 })
    await button('Tag Team Arena').click()
    await editor.getByRole('tab', { name: 'History' }).click()
    await editor.getByRole('cell', { name: 'Somebody' }).waitFor()
    await look(1081)
    assert.deepEqual(cut, [])
  })

  test('On the board no state reaches its switch, with or without an editor beside it', async t => {
    const { page, button } = await openDemo(t)
    const reaching = `[...document.querySelectorAll('.area-row')].filter(row => {
      const [state, hint, control] = ['.row-words > *', '.hint', '.switch'].map(part => row.querySelector(part))
      const ends = [state, hint].filter(part => part?.checkVisibility()).map(part => part.getBoundingClientRect().right)
      return Math.max(0, ...ends) > control.getBoundingClientRect().left
    }).map(row => row.innerText)`
    await page.getByRole('switch', { name: 'Enable Forge' }).click()
    await page.getByText('Not set up').waitFor()
    for (const area of [null, 'Daily quests']) {
      if (area) await button(area).click()
      for (let width = 1081; width < 1440; width += 20) {
        await page.setViewportSize({ width, height: 700 })
        assert.deepEqual(await page.evaluate<string[]>(reaching), [], `${width} px, ${area ?? 'overview'}`)
      }
    }
  })

  test('Reasons stand on the board of every common desktop, beside the frame of the window', async t => {
    const { page } = await openDemo(t)
    const row = page.getByRole('listitem').filter({ hasText: 'Forge' })
    await row.getByRole('switch').click()
    const reason = row.locator('.row-cause').filter({ hasText: /\w/ })
    for (const width of [1438, 1364]) {
      await page.setViewportSize({ width, height: 700 })
      await reason.waitFor()
    }
  })

  test('In the strip an account that needs its operator says why, however many hang there', async t => {
    for (const count of [5, 8, 20]) {
      const core = new PlayedCore(sampleClients(count))
      core.answers.setMiniMode = () => null
      const { page, button } = await openWindow(t, core, { width: 420 })
      await button('Mini mode').click()
      const card = page.getByRole('listitem', { name: 'Raid 103' })
      const reason = await card.getByRole('definition').filter({ hasText: 'Fixture access failure' }).boundingBox()
      const name = await card.locator('.card-name').boundingBox()
      assert.ok(name && reason, `${count} accounts: no reason`)
      const isBelow = reason.y > name.y + name.height - 3
      assert.ok(isBelow || reason.x > name.x + name.width, `${count} accounts: on its name`)
    }
  })

  test('A card that changes restyles no other', async t => {
    const { page } = await openWindow(t, new PlayedCore(sampleClients(20)))
    await page.locator('.account-card').nth(19).waitFor()
    for (const change of [
      'card.dataset.state = card.dataset.state === "running" ? "idle" : "running"',
      'card.querySelector(".card-work").append(document.createElement("small"))',
    ]) {
      const restyled = await restyledBy(page, change)
      assert.ok(restyled > 0 && restyled < 100, `${change}: ${restyled} elements`)
    }
  })
})

async function openDemo(t: TestContext) {
  const core = new DemoCore()
  t.after(() => core.stop())
  const opened = await openWindow(t, core)
  await opened.page.getByRole('tab', { name: 'Aster', exact: true }).click()
  return { ...opened, core }
}

/** Runs in the page: what is written in the editor, but further right than that reaches. */
const wordsBeyond = `{
  const editor = document.querySelector('.area-editor');
  [...editor.querySelectorAll(':not(.spoken)')]
    .filter(element => element.childElementCount === 0 && element.textContent && element.checkVisibility())
    .filter(element => element.getBoundingClientRect().right > editor.getBoundingClientRect().right + 1)
    .map(element => element.textContent)
}`

/** Asked anew each time: the page's security policy keeps the browser from watching a condition that is text. */
function picturesOf(page: Page): Promise<void> {
  const areThere = '[...document.querySelectorAll(".banner-art img")].every(picture => picture.complete)'
  return until(() => page.evaluate<boolean>(areThere), 'the pictures')
}

/** How many elements the browser looks at again when a card changes. A card has some seventy. */
async function restyledBy(page: Page, change: string): Promise<number> {
  const browser = await page.context().newCDPSession(page)
  // Nothing else happens in the page between these marks.
  const script = `{
    document.body.offsetHeight
    performance.mark('changing')
    const card = document.querySelectorAll('.account-card')[9]
    ${change}
    document.body.offsetHeight
    performance.mark('restyled')
  }`
  let restyled: number | null = null
  // A busy browser says that it traces before its page does.
  await until(async () => {
    restyled = restyledBetweenMarks(await traced(browser, () => page.evaluate(script)))
    return restyled !== null
  }, 'a trace of the page')
  await browser.detach()
  return restyled ?? 0
}

interface TraceEvent {
  name: string
  ts: number
  /** The process of the page, and its thread there */
  pid: number
  tid: number
  args?: { elementCount?: number }
}

async function traced(browser: CDPSession, work: () => Promise<unknown>): Promise<TraceEvent[]> {
  const events: TraceEvent[] = []
  const collect = ({ value }: { value: object[] }) => events.push(...(value as TraceEvent[]))
  browser.on('Tracing.dataCollected', collect)
  await browser.send('Tracing.start', { categories: 'devtools.timeline,blink.user_timing' })
  await work()
  const complete = new Promise(resolve => browser.once('Tracing.tracingComplete', resolve))
  await browser.send('Tracing.end')
  await complete
  browser.off('Tracing.dataCollected', collect)
  return events
}

/** Null when the trace began too late. */
function restyledBetweenMarks(events: TraceEvent[]): number | null {
  const [from, to] = ['changing', 'restyled'].map(mark => events.find(({ name }) => name === mark))
  if (!from || !to) return null
  const between = events.filter(({ pid, tid, ts }) => pid === to.pid && tid === to.tid && ts >= from.ts && ts <= to.ts)
  return between.reduce((sum, { args }) => sum + (args?.elementCount ?? 0), 0)
}
