/*
 * Exercises the board that sets the order of an account's activities, through a browser page and a
 * demo core. Every test begins with `open`, which starts a core of its own, opens a window on it
 * and picks an account tab. The tests then press keys, move the pointer or save behind the page's
 * back, and check what the page shows or what the core has stored. A function put into
 * `core.answers` replaces one of the core's answers, which is how failing reads and refused saves
 * are staged.
 */
import assert from 'node:assert/strict'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { suite, type TestContext, test } from 'node:test'
import type { AccountIdentity } from '../app/shared/observation.ts'
import type { RunOrderArea } from '../app/shared/run-order.ts'
import { until } from './support/corvane.ts'
import { DemoCore } from './support/demo-core.ts'
import { assertFocused, push, windowsForTests } from './support/window-page.ts'

const openWindow = windowsForTests()
/**
 * `saved` asks with this id whatever tab `open` was given, so it speaks of the Ember account
 * alone.
 */
const EMBER = 10400

async function open(t: TestContext, account = 'Ember') {
  const core = new DemoCore()
  // Registered before the window is opened, so the core is stopped even if opening fails.
  t.after(() => core.stop())
  const opened = await openWindow(t, core)
  core.page = opened.page
  await opened.page.getByRole('tab', { name: account, exact: true }).click()
  const board = opened.page.getByRole('list', { name: 'Activity priority' })
  const grip = (area: RunOrderArea) => opened.button(`Reorder ${area}`)
  // Reads the texts as they are at that moment, without waiting, so a change that arrives later
  // has to be polled for with `until`.
  const names = () => board.locator('.area-name').allTextContents()
  // Rejects if the words do not appear in time, so it is both a check and the point after which
  // the next step may go on.
  const told = (text: string) => opened.page.getByRole('status').getByText(text, { exact: true }).waitFor()
  const saved = async () => (await core.ask('getRunOrder', EMBER)).order
  return { ...opened, core, board, grip, names, told, saved }
}

suite('The Run order board', { concurrency: 4 }, () => {
  test('shows every area in its place, with what it is paid with', async t => {
    const { page, board } = await open(t)
    for (const title of [
      'Demon Lord keys: 2 available · Used today: 3',
      'Gold keys: 0',
      'Silver keys: 5',
      'Cursed City keys: Not read',
    ])
      await board.getByTitle(title, { exact: true }).waitFor()
    // `count` does not wait, so the titles are awaited first. Places are numbered from 1: the last
    // of 13 carries '13'.
    const places = page.locator('[data-place]')
    assert.equal(await places.count(), 13)
    assert.equal(await places.last().getAttribute('data-place'), '13')
    await page.getByRole('list', { name: 'Planned activity priority' }).getByText('Campaign quest').waitFor()
  })

  test('is reordered by keyboard and by pointer, tells each step, and is restored by Escape', async t => {
    const { page, grip, names, told, saved } = await open(t)
    const before = await names()
    // `press` does not wait for a control to become enabled, so the locator itself is narrowed to
    // the enabled grip.
    await grip('Forge').and(page.locator(':enabled')).press('Space')
    await told('Grabbed Forge at priority 11.')
    // Moves Forge off its place first, so the comparison after Escape shows that a real move was
    // undone.
    await page.keyboard.press('ArrowUp')
    await page.keyboard.press('Escape')
    await told('Reorder cancelled.')
    assert.deepEqual(await names(), before)

    await grip('Forge').press('Space')
    await page.keyboard.press('ArrowUp')
    await page.keyboard.press('Enter')
    await told('Forge saved at priority 10.')
    await assertFocused(grip('Forge'))
    // Priorities count from 1 and the array from 0: priority 10 is index 9.
    assert.equal((await saved()).indexOf('Forge'), 9)

    // Both places are measured before the drag, as the rows may shift once it starts.
    // `boundingBox` gives null for what is not visible, hence the assertion.
    const [from, to] = [await grip('Demon Lord').boundingBox(), await grip('Iron Twins').boundingBox()]
    assert.ok(from && to)
    await page.mouse.move(from.x + 20, from.y + 20)
    await page.mouse.down()
    await page.mouse.move(to.x + 20, to.y + 30, { steps: 5 })
    await page.mouse.up()
    await told('Demon Lord saved at priority 4.')
    assert.equal((await saved())[3], 'Demon Lord')
  })

  test('asks before Faction Wars loses its bonus keys', async t => {
    const { page, button, grip, told, saved } = await open(t)
    const raise = async () => {
      // The CSS state `:enabled` ignores aria-disabled, so the attribute is tested for itself. The
      // second call needs this wait too, as it follows right after a cancelled move.
      await grip('Faction Wars').and(page.locator(':not([aria-disabled])')).press('Space')
      // Faction Wars starts as the last of twelve, so seven steps take it to priority 5, past Tag
      // Team Arena, which stood at 7.
      for (let step = 0; step < 7; step++) await page.keyboard.press('ArrowUp')
      await page.keyboard.press('Enter')
      await page.getByRole('dialog', { name: 'Faction Wars run order' }).waitFor()
    }
    const before = await saved()
    await raise()
    await assertFocused(button('Cancel'))
    await page.keyboard.press('Escape')
    await told('Reorder cancelled.')
    assert.deepEqual(await saved(), before)
    await raise()
    await button('Move Below').click()
    await told('Faction Wars saved at priority 8.')
    const order = await saved()
    assert.equal(order[order.indexOf('Tag Team Arena') + 1], 'Faction Wars')
  })

  test('takes in what others save: a switch, an editor’s rules, a copied order', async t => {
    const { page, core, button, grip, names, told, saved } = await open(t)
    const forge = page.getByRole('switch', { name: 'Enable Forge' })
    // The first reading has to be over before the core is changed; otherwise the switch might be
    // on merely because that reading came late.
    await forge.and(page.locator(':enabled')).waitFor()
    await core.ask('saveForgeSettings', EMBER, { enabled: true })
    await until(() => forge.isChecked(), 'the switch')

    await button('Demon Lord').click()
    await page.getByRole('switch', { name: 'Fight Hard' }).uncheck()
    await button('Demon Lord policy').and(page.locator('[title^="3 keys/day"]')).waitFor()

    const plan = await core.ask('getRunOrder', EMBER)
    const copied = { ...plan, order: plan.order.toReversed() }
    await core.ask('saveRunOrder', EMBER, copied)
    await push(page, 'onPolicySaved', { accountId: EMBER, policy: 'run-order', value: copied })
    await until(async () => (await names())[0] === 'Faction Wars', 'the copied order')
    // Forge was 11th of twelve, so the reversed order has it 2nd, and one step down makes it 3rd.
    await grip('Forge').press('Space')
    await page.keyboard.press('ArrowDown')
    await page.keyboard.press('Enter')
    await told('Forge saved at priority 3.')
    // Had the page moved Forge within the order it knew before, this save would have overwritten
    // the copied one and Faction Wars would not be first.
    assert.equal((await saved())[0], 'Faction Wars')
  })

  test('starts again with the default order where the saved one is damaged', async t => {
    const { page, core, button } = await open(t)
    const file = join(core.profile, 'run-order-demo', `${EMBER}.json`)
    await core.ask('saveRunOrder', EMBER, await core.ask('getRunOrder', EMBER))
    writeFileSync(file, '{"order": [')
    await page.reload()
    await page.getByRole('tab', { name: 'Ember', exact: true }).click()
    const demonLord = page.getByRole('switch', { name: 'Enable Demon Lord' })
    await demonLord.and(page.locator(':disabled')).waitFor()
    await button('Start again with the default order').click()
    await demonLord.and(page.locator(':enabled')).click()
    await until(async () => (await core.ask('getRunOrder', EMBER)).enabled['Demon Lord'] === true, 'the switch')
    assert.equal(readFileSync(`${file}.damaged`, 'utf8'), '{"order": [')
  })

  test('keeps a saved order that can be read again when the operator wants to start anew', async t => {
    const { page, core, button, names, saved } = await open(t)
    const plan = await core.ask('getRunOrder', EMBER)
    await core.ask('saveRunOrder', EMBER, { ...plan, order: plan.order.toReversed() })
    // A virus scanner holds the file for a moment.
    core.answers.getRunOrder = () => {
      throw new Error('EBUSY: resource busy or locked, open')
    }
    await page.reload()
    await page.getByRole('tab', { name: 'Ember', exact: true }).click()
    const startAgain = button('Start again with the default order')
    await startAgain.waitFor()
    // Has to go before the press: the button then finds a readable order, and must keep it instead
    // of writing the default one over it.
    delete core.answers.getRunOrder
    await startAgain.click()
    await startAgain.waitFor({ state: 'detached' })
    assert.equal((await saved())[0], 'Faction Wars')
    assert.equal((await names())[0], 'Faction Wars')
  })

  test('leaves the focus on a switch that it saves itself', async t => {
    const { page } = await open(t)
    const campaign = page.getByRole('switch', { name: 'Enable Campaign quest' })
    await campaign.and(page.locator(':enabled')).press('Space')
    await until(() => campaign.isChecked(), 'the switch')
    // Goes to whatever holds the focus. If saving had taken the focus off the switch, this press
    // would not turn it off again.
    await page.keyboard.press('Space')
    await until(async () => !(await campaign.isChecked()), 'the second press')
  })

  test('says in the row what a switch was refused, and reads it again', async t => {
    const { page, core, board, button } = await open(t)
    core.answers.saveForgeSettings = () => {
      throw new Error('SETTINGS_UNAVAILABLE: The disk is full.')
    }
    const forge = page.getByRole('switch', { name: 'Enable Forge' })
    await forge.and(page.locator(':enabled')).press('Space')
    // The title carries the whole refusal with its code, while the row is searched for the words
    // after the colon; the element with those words must be the alert.
    const refusal = board.getByTitle('SETTINGS_UNAVAILABLE: The disk is full.').getByText('The disk is full.')
    await refusal.and(board.getByRole('alert')).waitFor()
    await button('Forge policy').press('Enter')
    await button('Reload settings').press('Enter')
    await refusal.waitFor({ state: 'detached' })
    await assertFocused(button('Forge policy'))
  })

  test('says what is missing of an area that was never set up, also where the window’s frame takes its share', async t => {
    const { page, core, board } = await open(t)
    await page.setViewportSize({ width: 1436, height: 900 })
    await core.ask('saveForgeSettings', EMBER, { enabled: true })
    const forge = board.getByRole('listitem').filter({ has: page.getByRole('switch', { name: 'Enable Forge' }) })
    await forge.getByRole('button', { name: 'Not set up · Forge readiness' }).waitFor()
    await forge.locator('.row-cause').getByText('Approve recipes or a Relic mix in Forge settings').waitFor()
  })

  test('cuts a long reason, not the time of the next try', async t => {
    const { core, board } = await open(t)
    const cause = 'The rules leave nothing to be done here until something else has come to its end'
    const Forge = { state: 'waiting', cause, nextTry: { at: new Date().toISOString(), after: null } } as const
    // `core.ask` has to reach the core's own answer here; if it came back to this function, it
    // would call itself without end.
    core.answers.getDailyRoutine = async (identity: AccountIdentity) => ({
      ...(await core.ask('getDailyRoutine', identity)),
      activities: { Forge },
    })
    const line = board.locator('.row-cause').filter({ hasText: cause })
    const [room, time] = [await line.boundingBox(), await line.getByText(/^ · \d/).boundingBox()]
    assert.ok(room && time)
    // The right edge of the time must lie within the line: for a line that starts at 100 and is
    // 300 wide, the time may end at 400 at the latest.
    assert.ok(time.x + time.width <= room.x + room.width)
  })

  test('keeps its balances when a read of the game fails', async t => {
    const { page, core, board } = await open(t)
    const balance = board.getByTitle('Silver keys: 5', { exact: true })
    await balance.waitFor()
    const { clients, ...workspace } = await core.ask('getObservation')
    const result = { ok: false, code: 'ENGINE_TIMEOUT', message: 'The engine did not answer.' }
    const failed = { ...workspace, clients: clients.map(client => ({ ...client, result })) }
    core.answers.getObservationSnapshot = () => ({ version: 0, changed: true, workspace: failed })
    // The disabled switch shows that the failed reading has arrived. `isVisible` answers at once,
    // so without this wait it could still be looking at the earlier state.
    await page.getByRole('switch', { name: 'Enable Doom Tower' }).and(page.locator(':disabled')).waitFor()
    assert.ok(await balance.isVisible())
  })

  test('says why nothing can be switched for a game that cannot be read', async t => {
    const { page, board } = await open(t, 'Raid 103')
    await board.getByTitle('Daily quests: Not read').waitFor()
    const tower = page.getByRole('switch', { name: 'Enable Doom Tower' })
    await tower.and(page.locator(':disabled')).waitFor()
    await page.getByRole('button', { name: 'Waiting · Doom Tower readiness' }).click()
    const readiness = page.getByRole('group', { name: 'Doom Tower readiness' })
    await readiness.getByText('Routine: unavailable — account unidentified in this snapshot.').waitFor()
  })
})
