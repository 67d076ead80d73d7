import assert from 'node:assert/strict'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, beforeEach, test } from 'node:test'
import type { Browser, Locator, Page } from 'playwright-core'
import { build } from 'vite'
import { PATIENCE_MS } from './support/corvane.ts'
import { barriers, ORIGIN, openBrowser, servePages } from './support/window-page.ts'

let folder: string
let browser: Browser
let page: Page

before(async () => {
  folder = await mkdtemp(join(tmpdir(), 'corvane-pieces-'))
  const rollupOptions = { input: 'app/ui/pieces/sheet/index.html' }
  await build({ logLevel: 'warn', build: { outDir: folder, rollupOptions } })
  browser = await openBrowser()
  page = await browser.newPage({ viewport: { width: 1440, height: 960 } })
  page.setDefaultTimeout(PATIENCE_MS)
  await servePages(page, folder, { 'content-security-policy': await contentPolicy() })
})

after(async () => {
  await browser?.close()
  await rm(folder, { recursive: true, force: true })
})

beforeEach(async () => {
  await page.goto(`${ORIGIN}pieces/sheet/index.html`)
  await page.getByRole('heading', { name: 'Pieces' }).waitFor()
})

test('nothing on the page stands in the way of a screen reader', async () => {
  for (const palette of ['Medieval Semantics', 'Original Guide']) {
    await page.getByRole('button', { name: palette }).click()
    assert.deepEqual(await barriers(page), [], palette)
  }
  await page.getByRole('button', { name: 'Move Faction Wars up' }).click()
  assert.deepEqual(await barriers(page), [], 'with a dialog')
})

test('whatever the keyboard reaches shows that it has the focus', async () => {
  await page.keyboard.press('Tab')
  const unseen = await page.evaluate(`
    const hasRing = element => element && getComputedStyle(element).outlineStyle === 'solid';
    [...document.querySelectorAll('button, input, select, summary, [tabindex="0"]')]
      .filter(element => element.tabIndex === 0 && element.checkVisibility() && !element.disabled)
      .filter(element => {
        element.focus()
        return !hasRing(element) && !hasRing(element.closest('.well'))
      })
      .map(element => element.outerHTML)`)
  assert.deepEqual(unseen, [])
})

test('a row moves by keyboard, and every step is said', async () => {
  const list = reorderable('Saved order')
  await list.grip('Tavern').focus()
  const steps: [key: string, said: string][] = [
    ['Space', 'Grabbed Tavern at priority 1.'],
    ['ArrowDown', 'Tavern, priority 2 of 5.'],
    ['ArrowDown', 'Tavern, priority 3 of 5.'],
    ['Enter', 'Tavern saved at priority 3.'],
    ['Enter', 'Grabbed Tavern at priority 3.'],
    ['ArrowUp', 'Tavern, priority 2 of 5.'],
    ['Escape', 'Reorder cancelled.'],
    ['Enter', 'Grabbed Tavern at priority 3.'],
    ['Enter', 'Tavern stays at priority 3.'],
  ]
  for (const [key, said] of steps) {
    await page.keyboard.press(key)
    await list.says(said)
    assert.equal(await focused(), 'Reorder Tavern', said)
  }
  assert.deepEqual(await list.rows(), ['Artifacts', 'Shards', 'Tavern', 'Campaign', 'Forge'])
})

test('leaving the grip cancels the move', async () => {
  const list = reorderable('Saved order')
  await list.grip('Tavern').press('Space')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Tab')
  await list.says('Reorder cancelled.')
  assert.deepEqual((await list.rows())[0], 'Tavern')
  assert.equal(await focused(), 'Reorder Artifacts')
})

test('the other rows slide to their places, unless motion is reduced', async () => {
  const list = reorderable('Saved order')
  for (const [reduced, sliding] of [
    [false, 1],
    [true, 0],
  ] as const) {
    await page.getByRole('switch', { name: 'Reduced motion' }).setChecked(reduced)
    await list.grip('Tavern').press('Space')
    const slides = 'document.getAnimations().filter(({ id }) => id === "reorder-slide").length'
    await page.keyboard.press('ArrowDown')
    assert.equal(await page.evaluate(slides), sliding)
    await page.keyboard.press('Escape')
  }
})

test('a row that could not be saved goes back', async () => {
  const list = reorderable('Saved order')
  for (const [answer, said] of [
    ['refused', 'Reorder could not be saved.'],
    ['cancelled', 'Reorder cancelled.'],
  ] as const) {
    await page.getByRole('button', { name: answer }).click()
    await list.grip('Forge').press('Space')
    await page.keyboard.press('ArrowUp')
    await page.keyboard.press('Enter')
    assert.deepEqual((await list.rows()).slice(3), ['Forge', 'Campaign'], 'shown while it is being saved')
    await list.says(said)
    assert.deepEqual((await list.rows()).slice(3), ['Campaign', 'Forge'])
  }
})

test('a dragged row takes the place of those whose middle the pointer has passed', async () => {
  const list = reorderable('Difficulty priority')
  await list.row('Brutal').scrollIntoViewIfNeeded()
  const grip = await boxOf(list.grip('Ultra-Nightmare'))
  const brutal = await boxOf(list.row('Brutal'))
  const middle = brutal.y + brutal.height / 2

  await page.mouse.move(grip.x + 4, grip.y + 20)
  await page.mouse.down()
  await page.mouse.move(grip.x + 4, middle - 2, { steps: 6 })
  await list.says('Ultra-Nightmare, priority 2 of 6.')
  await page.mouse.move(grip.x + 4, middle + 2, { steps: 2 })
  await list.says('Ultra-Nightmare, priority 3 of 6.')
  const lifted = await boxOf(list.row('Ultra-Nightmare'))
  assert.ok(Math.abs(lifted.y + 20 - (middle + 2)) <= 2, 'the row stays under the pointer')
  await page.mouse.up()
  await list.says('Ultra-Nightmare moved to priority 3.')
  assert.deepEqual((await list.rows()).slice(0, 3), ['Nightmare', 'Brutal', 'Ultra-Nightmare'])
})

test('a row in the hand passes others while the page scrolls below it, and Escape puts it back', async () => {
  const list = reorderable('Difficulty priority')
  await list.row('Brutal').scrollIntoViewIfNeeded()
  const before = await list.rows()
  const grip = await boxOf(list.grip('Ultra-Nightmare'))
  const brutal = await boxOf(list.row('Brutal'))
  await page.mouse.move(grip.x + 4, grip.y + 20)
  await page.mouse.down()
  await page.mouse.wheel(0, brutal.y - grip.y)
  await list.says('Ultra-Nightmare, priority 3 of 6.')
  const lifted = await boxOf(list.row('Ultra-Nightmare'))
  assert.ok(Math.abs(lifted.y - grip.y) <= 2, 'the row stays under the pointer')
  const menuOpens = await page.evaluate(`dispatchEvent(new MouseEvent('contextmenu', { cancelable: true }))`)
  assert.equal(menuOpens, false, 'no menu takes the row out of the hand')
  await page.keyboard.press('Escape')
  await list.says('Reorder cancelled.')
  await page.mouse.up()
  assert.deepEqual(await list.rows(), before)
})

test('a held key takes one champion out of a list, not all', async () => {
  const list = page.getByRole('list', { name: 'Champions in order' })
  await list.getByRole('button', { name: 'Remove Miscreated Monster' }).focus()
  for (const _ of [1, 2, 3]) await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  assert.deepEqual(await list.locator('.list-name').allInnerTexts(), ['Sorath', 'Rathalos'])
  await page.keyboard.press('Enter')
  assert.equal(await list.locator('.list-name').count(), 1)
})

test('tabs follow the arrow keys', async () => {
  const tabs = page.getByRole('tablist', { name: 'Demon Lord policy sections' })
  await tabs.getByRole('tab', { name: 'Settings' }).focus()
  for (const [key, selected] of [
    ['ArrowLeft', 'History'],
    ['ArrowRight', 'Settings'],
    ['End', 'History'],
    ['ArrowUp', 'History'],
    ['Home', 'Settings'],
  ] as const) {
    await page.keyboard.press(key)
    assert.equal(await tabs.getByRole('tab', { selected: true }).innerText(), selected, key)
    assert.equal(await focused(), selected, key)
  }
})

test('tabs keep their content as their editor wants it', async () => {
  const arena = page.getByRole('region', { name: 'Classic Arena settings' })
  const refills = arena.getByText('No matching token refills in the inbox.')
  const limit = arena.getByRole('spinbutton', { name: 'Battle limit' })
  assert.equal(await refills.count(), 0, 'a lazy panel is empty until it is shown')
  await limit.fill('12')
  await arena.getByRole('tab', { name: 'Refills' }).click()
  await refills.waitFor()
  await arena.getByRole('tab', { name: 'Opponents' }).click()
  assert.equal(await limit.inputValue(), '12')
  assert.equal(await refills.count(), 1, 'and keeps its content from then on')
})

test('the gear of an account stands on the team tab only while that is shown', async () => {
  const editor = page.getByRole('region', { name: 'Demon Lord settings' })
  const gear = editor.getByText('The gear of account 7')
  assert.equal(await gear.count(), 0)
  await editor.getByRole('tab', { name: 'Team' }).click()
  await gear.waitFor()
  await editor.getByText('Raid saved teams are unavailable.').waitFor()
  await editor.getByRole('tab', { name: 'History' }).click()
  assert.equal(await gear.count(), 0)
})

test('a banner that cannot be loaded gives way to the picture of its area', async () => {
  const banner = page.getByRole('listitem').filter({ hasText: 'A picture that is gone' }).locator('img')
  await banner.and(page.locator('[src="./area-art/doom-tower.webp"]')).waitFor()
})

test('dialogs and popovers close with Escape and give the focus back', async () => {
  const opener = page.getByRole('button', { name: 'Move Faction Wars up' })
  await opener.press('Enter')
  assert.equal(await focused(), 'Cancel')
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  assert.equal(await focused(), 'Move Faction Wars up')

  await page.getByRole('button', { name: 'Copy settings' }).press('Enter')
  await page.getByLabel('Source account').press('Space')
  await page.locator('select:open').waitFor()
  await page.keyboard.press('Escape')
  assert.equal(await page.locator('select:open').count(), 0)
  assert.ok(await page.getByRole('dialog').isVisible(), 'the dialog stays while its list closes')
  await page.mouse.click(5, 5)
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  assert.equal(await focused(), 'Copy settings')

  const details = page.getByRole('group', { name: 'Status details for Ember' })
  await page.getByRole('button', { name: 'Waiting for resources' }).press('Enter')
  await details.waitFor()
  await page.keyboard.press('Escape')
  await details.waitFor({ state: 'hidden' })
})

test('a number field takes what it can and says why it cannot', async () => {
  const panel = page.getByRole('region', { name: 'Classic Arena settings' })
  const power = panel.getByRole('spinbutton', { name: 'Maximum team power' })
  for (const [key, value] of [
    ['ArrowUp', '101000'],
    ['PageDown', '100000'],
    ['ArrowDown', '99000'],
  ] as const) {
    await power.press(key)
    assert.equal(await power.inputValue(), value, key)
  }
  await power.fill('')
  await panel.getByText('Enter a whole number from 1 to 2,147,483,647.').waitFor()
  await power.fill('1234')
  assert.equal(await power.getAttribute('aria-invalid'), null)

  const limit = panel.getByRole('spinbutton', { name: 'Battle limit' })
  await limit.fill('')
  await panel.getByText('Enter a whole number from 0 to 100.').waitFor()
  await limit.press('ArrowUp')
  assert.equal(await limit.inputValue(), '1')
})

test('what failed to show can be tried again', async () => {
  const failure = page.getByRole('alert').filter({ hasText: 'Resource history could not be shown.' })
  await failure.getByRole('button', { name: 'Try again' }).click()
  await failure.waitFor({ state: 'detached' })
  await page.locator('#messages').getByText('Resource history', { exact: true }).waitFor()
})

function reorderable(name: string) {
  const list = page.getByRole('list', { name })
  const row = (item: string) => list.getByRole('listitem').filter({ has: grip(item) })
  const grip = (item: string) => page.getByRole('button', { name: `Reorder ${item}`, exact: true })
  return {
    row,
    grip,
    rows: () => list.locator('.list-name').allInnerTexts(),
    says: (text: string) => page.getByRole('status').getByText(text, { exact: true }).waitFor({ state: 'attached' }),
  }
}

/** What the element with the focus is called. */
async function focused() {
  const element = page.locator(':focus')
  return (await element.getAttribute('aria-label')) ?? element.innerText()
}

async function boxOf(locator: Locator) {
  const box = await locator.boundingBox()
  assert.ok(box)
  return box
}

/** The one under which the window shows its pages. */
async function contentPolicy() {
  const html = await readFile('app/ui/index.html', 'utf8')
  return /http-equiv="Content-Security-Policy"\s+content="([^"]+)"/.exec(html)?.[1] ?? ''
}
