import assert from 'node:assert/strict'
import { suite, test } from 'node:test'
import { classicArenaDefaults } from '../app/shared/settings/classic-arena.ts'
import { until } from './support/corvane.ts'
import { editorsForTests } from './support/open-editor.ts'
import { assertFocused } from './support/window-page.ts'

const open = editorsForTests()

const champions = {
  names: { 100: 'Arbiter', 200: 'Harima', 300: 'Ranger' },
  rarity: { 100: 5, 200: 6, 300: 3 },
  auras: {},
  provenance: {},
}

suite('The arenas', { concurrency: 4 }, () => {
  test('Classic Arena: the first edit gives an account its rules, also when it is undone', async t => {
    const { core, editor, saves } = await open(t, { area: 'Classic Arena' })
    const skip = editor.getByRole('switch', { name: 'Skip accounts after a loss' })
    await skip.click()
    await skip.click()
    await editor.getByText('All changes saved.').waitFor()
    assert.deepEqual(await core.ask('getClassicArenaSettings', 10_100), classicArenaDefaults)

    const limit = editor.getByRole('spinbutton', { name: 'Battle limit' })
    await limit.fill('')
    await editor.getByText('Fix invalid limits before saving.').waitFor()
    await limit.fill('25')
    await editor.getByText('All changes saved.').waitFor()
    await until(async () => (await core.ask('getClassicArenaSettings', 10_100))?.battleLimit === 25, 'the limit')
    assert.ok(!JSON.stringify(saves()).includes('"battleLimit":0'), 'an emptied limit is none')
  })

  test('Classic Arena: an account without rules is told so, and can take those that are shown', async t => {
    const { core, editor, button } = await open(t, { area: 'Classic Arena' })
    await editor.getByText('These rules are not saved yet.').waitFor()
    await editor.getByRole('alert').getByText('Not set up').waitFor()
    assert.equal(await core.ask('getClassicArenaSettings', 10_100), null)
    await editor.getByRole('button', { name: 'Save these rules' }).click()
    await editor.getByRole('alert').getByText('Set up', { exact: true }).waitFor()
    assert.deepEqual(await core.ask('getClassicArenaSettings', 10_100), classicArenaDefaults)
    await editor.getByRole('button', { name: 'Close Classic Arena' }).click()
    await button('Classic Arena').click()
    await editor.getByText('Changes save automatically.').waitFor()
    assert.equal(await editor.getByText('Set up').count(), 0)
  })

  test('Classic Arena: the avoid list is edited with the keyboard alone', async t => {
    const { core, editor, page } = await open(t, {
      area: 'Classic Arena',
      answers: { getChampionNames: () => champions },
    })
    // The dialog has to scroll.
    await page.setViewportSize({ width: 1100, height: 600 })
    const opener = editor.getByRole('button', { name: 'Edit avoid list (0)' })
    await opener.press('Enter')
    await page.keyboard.type('ar')
    const found = page.getByRole('list', { name: 'Available champions' }).getByRole('button')
    assert.deepEqual(await found.allInnerTexts(), ['Arbiter\nLegendary', 'Harima\nMythical'])
    await page.keyboard.press('Tab')
    await page.keyboard.press('Enter')
    await page.getByLabel('Add champion type ID').fill('206')
    await page.keyboard.press('Enter')
    await page.getByRole('button', { name: 'Remove Arbiter from the avoid list' }).press('Enter')
    await assertFocused(page.getByRole('button', { name: 'Remove Harima from the avoid list' }))
    await page.keyboard.press('Escape')
    await assertFocused(editor.getByRole('button', { name: 'Edit avoid list (1)' }))
    await editor.getByText('All changes saved.').waitFor()
    assert.deepEqual((await core.ask('getClassicArenaSettings', 10_100))?.avoidChampionIds, [200])
  })

  test('Classic Arena: settings are copied as they were reviewed, or not at all', async t => {
    const { core, editor, page } = await open(t, { area: 'Classic Arena' })
    const rules = { ...classicArenaDefaults, battleLimit: 0 }
    await core.ask('saveClassicArenaSettings', 10_200, rules)
    const limit = page.getByRole('spinbutton', { name: 'Battle limit' })
    await editor.locator('.number-field').filter({ has: limit }).locator('button').last().click()
    await editor.getByText('All changes saved.').waitFor()
    const opener = editor.getByRole('button', { name: 'Copy settings' })
    await opener.click()
    await page.getByLabel('Source account').selectOption('Rowan · Account 10200 · PID 102')
    const review = page.getByRole('button', { name: 'Review differences' })
    const apply = page.getByRole('button', { name: 'Apply changes' })
    await review.click()
    await page.getByRole('row', { name: /^Battles per run .* 11 0$/ }).waitFor()

    await core.ask('saveClassicArenaSettings', 10_200, { ...rules, battleLimit: 10 })
    await apply.click()
    await page.getByText('COPY_STALE: Account or policy changed.').waitFor()
    await review.click()
    await page.getByRole('row', { name: /^Battles per run .* 11 10$/ }).waitFor()
    await apply.click()
    await assertFocused(opener)
    await editor.getByText('Classic Arena settings copied.').waitFor()
    assert.equal(await limit.inputValue(), '10')
  })

  test('Tag Team Arena: three teams without a common champion are a lineup, fewer are not saved', async t => {
    const heroes = [
      [1, 2, 3, 4],
      [4, 5, 6, 7],
      [8, 9, 10, 11],
      [12, 13, 14, 15],
    ]
    const teams = heroes.map((heroIds, index) => ({ id: String(101 + index), name: `Team ${index + 1}`, heroIds }))
    const { core, editor, page, saves } = await open(t, {
      area: 'Tag Team Arena',
      tab: 'Team',
      answers: { getSquadGearArea: () => ({ teams, teamIssue: null, heroTypes: {} }) },
    })
    const round = (number: number) => editor.getByLabel(`Quest round ${number} preset`)
    await round(1).selectOption('Team 1')
    const taken = round(2).locator('option:disabled')
    assert.deepEqual(await taken.allInnerTexts(), ['Team 1', 'Team 2'])
    await editor.getByText('Finish the three-preset lineup or clear it.').waitFor()
    await round(2).selectOption('Team 3')
    await round(3).selectOption('Team 4')
    await until(() => saves().length > 0, 'the save')
    const saved = await core.ask('getTagArenaSettings', 10_100)
    assert.deepEqual(saved.advancedPresetIds, [101, 103, 104])
    assert.equal(saves().length, 1)

    const clear = editor.getByRole('button', { name: 'Clear quest lineup' })
    await clear.press('Enter')
    await editor.locator('button:disabled', { hasText: 'Clear quest lineup' }).waitFor()
    await page.locator(':focus').waitFor()
  })

  test('Live Arena: what was typed is saved when Escape closes the editor', async t => {
    const { core, editor, page } = await open(t, { area: 'Live Arena', tab: 'Refills' })
    const refills = editor.getByRole('spinbutton', { name: 'Maximum gem refills per shop reset' })
    await refills.fill('9')
    await editor.getByText('Enter a whole number from 0 to 8.').waitFor()
    await refills.fill('08')
    await page.keyboard.press('Escape')
    await editor.waitFor({ state: 'detached' })
    const stored = async () => (await core.ask('getLiveArenaSettings', 10_100)).maxGemRefillsPerReset
    await until(async () => (await stored()) === 8, 'the save')
  })
})
