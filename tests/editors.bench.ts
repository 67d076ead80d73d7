import type { Locator, Page } from 'playwright-core'
import { RUN_ORDER_AREAS } from '../app/shared/run-order.ts'
import { DemoCore } from './support/demo-core.ts'
import { openBrowser, openWindow } from './support/window-page.ts'

const CHAMPIONS = 2000

/** Editors of an account that owns thousands of champions, as the operator waits for them. */
export async function bench() {
  const core = new DemoCore()
  const heroes = Array.from({ length: CHAMPIONS }, (_, index) => ({
    ...{ Id: 10_000 + index, TypeId: 10 * index + 16, Grade: 1 + (index % 6), Level: 60, Marker: 100 },
    ...{ Locked: false, InStorage: index % 9 === 0, InBathhouse: false, Auras: [] },
  }))
  const table = <Value>(value: (typeId: number) => Value) =>
    Object.fromEntries(heroes.map(({ TypeId }) => [TypeId, value(TypeId)]))
  core.answers.getRoster = () => ({ AccountId: 10_100, HeroCount: CHAMPIONS, Heroes: heroes })
  core.answers.getChampionNames = () => ({
    names: table(typeId => `Champion ${typeId}`),
    rarity: table(typeId => 1 + (typeId % 6)),
    auras: {},
    provenance: {},
  })
  const browser = await openBrowser()
  try {
    const page = await openWindow(browser, core)
    await page.getByRole('tab', { name: 'Aster', exact: true }).click()
    const openings: number[] = []
    // The first round fetches their programs.
    for (const _ of ['first', 'again'])
      for (const area of RUN_ORDER_AREAS)
        openings.push(await wait(page, page.getByRole('button', { name: area, exact: true })))
    await page.getByRole('button', { name: 'Campaign quest', exact: true }).click()
    await page.locator('.area-editor').getByRole('tab', { name: 'Team' }).click()
    const choosing = await wait(page, page.getByRole('button', { name: 'Choose team' }))
    await page.getByRole('button', { name: 'Classic Arena', exact: true }).click()
    await page.getByRole('button', { name: /^Edit avoid list/ }).click()
    const typing = await wait(page, page.getByLabel('Filter legendary and mythical champions'), '1')
    await page.keyboard.press('Escape')
    await core.ask('saveLiveArenaSettings', 10_100, { selectedTags: [100], leaderInitialized: true })
    await page.getByRole('button', { name: 'Live Arena', exact: true }).click()
    await page.locator('.area-editor').getByRole('tab', { name: 'Team' }).click()
    await page.getByRole('button', { name: 'Open Champion Select Setup' }).click()
    await page.getByText(`${CHAMPIONS} tagged`).waitFor()
    const drafting = await wait(page, page.getByRole('button', { name: 'Favorite tag (0)' }))
    return [
      {
        name: 'Longest opening of an editor, in ms',
        ratio: Math.max(...openings.slice(RUN_ORDER_AREAS.length)),
        atMost: 100,
      },
      { name: `Choosing among ${CHAMPIONS} champions, in ms`, ratio: choosing, atMost: 100 },
      { name: 'A letter in a search among them, in ms', ratio: typing, atMost: 50 },
      { name: 'A change of the draft among them, in ms', ratio: drafting, atMost: 100 },
    ]
  } finally {
    await browser.close()
    core.stop()
  }
}

/** What the page has, as far as it is needed here */
interface Drawing {
  requestAnimationFrame: (callback: () => void) => void
  document: { execCommand: (command: 'insertText', ui: false, text: string) => void }
}

/** From a press, or a letter that is typed, to the picture that follows it */
async function wait(page: Page, control: Locator, letter?: string): Promise<number> {
  if (letter) await control.focus()
  const milliseconds = await control.first().evaluate(async (element, letter) => {
    const { requestAnimationFrame, document } = globalThis as unknown as Drawing
    const pressed = element as unknown as { click: () => void }
    const started = performance.now()
    if (letter) document.execCommand('insertText', false, letter)
    else pressed.click()
    await new Promise<void>(resolve => requestAnimationFrame(() => setTimeout(resolve)))
    return performance.now() - started
  }, letter)
  await page.waitForTimeout(300)
  return milliseconds
}
