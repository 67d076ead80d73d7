/*
 * Opens the settings of an account or of the window on a demo core and checks how the editor
 * behaves and what the core has stored. `open` starts the core, puts in the answers a test wants
 * to stage, opens the window and clicks the button that leads to the settings. From then on a test
 * works mostly within the `.area-editor` part, and can bring in news from the core with `push`.
 */
import assert from 'node:assert/strict'
import { suite, type TestContext, test } from 'node:test'
import type { DesktopUpdateStatus } from '../app/shared/desktop-update.ts'
import { gearSellDefaults } from '../app/shared/settings/gear-sell.ts'
import { until } from './support/corvane.ts'
import { DemoCore } from './support/demo-core.ts'
import { barriers, push, windowsForTests } from './support/window-page.ts'

const openWindow = windowsForTests()

/** The settings of an account, or those of the window */
async function open(t: TestContext, opener: string, answers: DemoCore['answers'] = {}) {
  const core = new DemoCore()
  t.after(() => core.stop())
  // Set before the window opens, so that the page's first questions already meet these answers.
  Object.assign(core.answers, answers)
  const { page, button } = await openWindow(t, core)
  core.page = page
  await button(opener).click()
  const editor = page.locator('.area-editor')
  return { core, page, editor, tab: (name: string) => editor.getByRole('tab', { name }).click() }
}

const available: DesktopUpdateStatus = {
  version: '1.4.2',
  automatic: true,
  phase: 'available',
  updateVersion: '1.5.0',
  progress: null,
  error: null,
}

suite('Settings', { concurrency: 4 }, () => {
  test('have nothing that stands in the way of a screen reader', async t => {
    for (const opener of ['Account Settings for Aster', 'Settings']) {
      const { page, editor } = await open(t, opener)
      // A tab is clicked before the check because its contents are to be judged as shown; its name
      // goes into the failure message.
      for (const tab of await editor.getByRole('tab').all()) {
        await tab.click()
        assert.deepEqual(await barriers(page, '.area-editor'), [], await tab.innerText())
      }
    }
  })

  test('Sections of quest rewards that are switched one after the other are all saved', async t => {
    const { core, editor } = await open(t, 'Account Settings for Aster')
    // The second switch is clicked without waiting for the first to be saved. If its save were
    // built on the older settings, it would undo the weekly one.
    for (const section of ['Weekly quests', 'Advanced quests'])
      await editor.getByRole('switch', { name: `Auto-claim ${section}` }).click()
    const saved = async () => Object.values(await core.ask('getQuestRewardsSettings', 10_100)).filter(Boolean).length
    await until(async () => (await saved()) === 2, 'both sections')
    const expected = { daily: false, weekly: true, monthly: false, advanced: true }
    assert.deepEqual(await core.ask('getQuestRewardsSettings', 10_100), expected)
  })

  test('Without an account only what holds for all of them can be switched', async t => {
    const { core, page, editor } = await open(t, 'Account Settings for Aster')
    await page.getByRole('tab', { name: 'Raid 103' }).click()
    await editor.getByRole('switch', { name: 'Collect Hourly Gifts automatically' }).click()
    // Asked without an account id, as this setting belongs to no single account. It starts
    // switched on, so the click has to turn it off.
    await until(async () => !(await core.ask('getPlaytimeRewardsSettings')).collectRewards, 'the save')
    assert.equal(await editor.locator('.switch:enabled').count(), 1)
  })

  test('Each outside tool names the file that it expects, and tells why it has none', async t => {
    const { editor, tab } = await open(t, 'Account Settings for Aster')
    await tab('Gear sync')
    for (const file of ['squads.json', 'gear-presets.json', 'um10101_RSLHelper.db'])
      await editor.getByText(file, { exact: true }).waitFor()
    await editor.getByRole('group', { name: 'RSL Helper' }).getByRole('button', { name: 'Select file' }).click()
    await editor.getByText('File selection is available in the live workspace.').waitFor()
  })

  test('What the core tells of an update is newer than the answer to a question', async t => {
    // A promise runs its function at once, so by the time `open` is called this empty function has
    // been replaced by the one that settles `asked`. The test thereby decides when the question is
    // answered.
    let answer = (_: DesktopUpdateStatus) => {}
    const asked = new Promise<DesktopUpdateStatus>(resolve => {
      answer = resolve
    })
    const { page, editor } = await open(t, 'Settings', { getDesktopUpdateStatus: () => asked })
    await editor.getByText('Loading update settings…').waitFor()
    await push(page, 'onDesktopUpdateChanged', { ...available, phase: 'downloading', progress: 42 })
    await editor.getByText('Downloading version 1.5.0… 42%').waitFor()
    // The answer comes late and says `available`, although the page already knows of the download.
    // It must not push back the newer state.
    answer(available)
    await push(page, 'onDesktopUpdateChanged', { ...available, phase: 'installing' })
    await editor.getByText('Restarting Corvane to install the update…').waitFor()
    assert.equal(await editor.getByRole('button', { name: 'Installing…' }).getAttribute('aria-disabled'), 'true')
  })

  test('A sell file is told by its rules, and selling waits for one', async t => {
    const file = { ...gearSellDefaults, hasValidFile: true, fileName: 'sell-setup.json', version: 3, ruleCount: 214 }
    const kept = {
      at: '',
      location: 'inbox',
      primary: null,
      secondaries: [],
      sellPrice: 1,
      sold: false,
      reason: 'Rare',
    }
    const { editor, tab } = await open(t, 'Settings', {
      getGearSellHistory: () => [
        { ...kept, id: 1, rankId: 5, rarity: 'Rare', slot: 'Boots' },
        { ...kept, id: 2, rankId: 6, rarity: 4, slot: 3 },
      ],
      chooseGearSellFile: () => ({ canceled: false, settings: file }),
      // Answers with the switch on whatever is sent, so the test covers the page's part, not the
      // storing.
      saveGearSellSettings: () => ({ ...file, enabled: true }),
    })
    await tab('Gear Selling')
    const selling = editor.getByRole('switch', { name: 'Sell post-fight and reward-chest gear' })
    await editor.getByText('No sell file loaded for Aster.').waitFor()
    assert.ok(await selling.isDisabled())
    await editor.getByRole('button', { name: 'Select sell file…' }).click()
    await editor.getByText('Loaded sell-setup.json (214 rules). Turn on the switch above to enable selling.').waitFor()
    await selling.click()
    await editor.getByText('Post-fight gear selling enabled for this account.').waitFor()
    // Rank 6, rarity 4 and slot 3 become '6★ Epic slot 3': the rarity number is turned into a
    // word, the slot number stays.
    for (const gear of ['5★ Rare Boots [Inbox]', '6★ Epic slot 3 [Inbox]']) await editor.getByText(gear).waitFor()
  })
})
