import assert from 'node:assert/strict'
import { suite, type TestContext, test } from 'node:test'
import type { LiveArenaPolicy } from '../app/shared/settings/live-arena.ts'
import { until } from './support/corvane.ts'
import { editorsForTests } from './support/open-editor.ts'
import { assertFocused, barriers } from './support/window-page.ts'

const openEditor = editorsForTests()

const ASTER = 10_100
const NAMES = ['Arbiter', 'Harima', 'Kymar', 'Lyssandra', 'Marichka', 'Rae']
const TAG_I = 100

/** Aster’s champions, all of them with the first tag */
const roster = {
  AccountId: ASTER,
  HeroCount: NAMES.length,
  Heroes: NAMES.map((_, index) => ({
    Id: index + 1,
    TypeId: (index + 1) * 10 + 6,
    Grade: 6,
    Level: 60,
    Locked: false,
    InStorage: false,
    InBathhouse: false,
    Marker: TAG_I,
    Auras: [],
  })),
}

const catalog = {
  names: Object.fromEntries(NAMES.flatMap((name, index) => [0, 6].map(skin => [(index + 1) * 10 + skin, name]))),
  rarity: Object.fromEntries(NAMES.map((_, index) => [(index + 1) * 10, 5])),
  auras: {},
  provenance: {},
}

async function open(t: TestContext, saved: Partial<LiveArenaPolicy> = {}) {
  const opened = await openEditor(t, {
    area: 'Live Arena',
    tab: 'Team',
    answers: { getRoster: () => roster, getChampionNames: () => catalog, getHeroPortraits: () => ({}) },
  })
  const { core, page, editor } = opened
  if (Object.keys(saved).length > 0) await core.ask('saveLiveArenaSettings', ASTER, saved)
  await editor.getByRole('button', { name: 'Open Champion Select Setup' }).click()
  const stored = () => core.ask('getLiveArenaSettings', ASTER)
  const role = (name: string) => page.getByRole('region', { name: `${name} role column` })
  const members = (name: string) => role(name).locator('.list-name').allInnerTexts()
  const bench = page.getByRole('region', { name: 'Unassigned tagged champions' })
  const face = (name: string) => bench.getByRole('button', { name, exact: true })
  const formation = page.getByRole('list', { name: 'Live Arena left-side pick formation' })
  return { ...opened, stored, role, members, bench, face, formation }
}

suite('The champion select', { concurrency: 4 }, () => {
  test('fills the pool by tags; champions move by menu, by keyboard and by dragging, and the formation follows', async t => {
    const { page, stored, role, members, bench, face, formation } = await open(t)
    await page.getByRole('button', { name: 'Tag I tag (6)' }).click()
    await face('Rae').waitFor()
    assert.equal(await bench.getByRole('listitem').count(), 6)
    assert.deepEqual((await stored()).leaderPriority, [1, 2, 3, 4, 5, 6])

    await face('Marichka').press('Enter')
    const item = (name: string) => page.getByRole('menuitem', { name: `Assign Marichka to ${name}` })
    await assertFocused(item('Damage'))
    await page.keyboard.press('Escape')
    await assertFocused(face('Marichka'))
    await page.keyboard.press('Enter')
    await page.keyboard.press('ArrowDown')
    await page.keyboard.press('Enter')
    await assertFocused(face('Rae'))
    assert.deepEqual(await members('Support'), ['Marichka'])
    await formation.getByRole('listitem').filter({ hasText: 'Marichka' }).getByText('Support').waitFor()

    await face('Harima').dragTo(role('Support'))
    await role('Support').locator('.hero').first().dragTo(role('Utility'))
    await role('Utility').getByText('Marichka').waitFor()
    assert.deepEqual(await members('Support'), ['Harima'])
    await role('Utility').locator('.hero').dragTo(bench)
    await face('Marichka').waitFor()
    const saved = async () => (await stored()).roles.map(({ championIds }) => championIds)
    await until(async () => JSON.stringify(await saved()) === '[[],[2],[]]', 'the roles')
    assert.deepEqual(await barriers(page), [])
  })

  test('refuses a name that is taken and a sixteenth role', async t => {
    const { page, button, role, stored } = await open(t)
    const name = page.getByLabel('New custom role name')
    await name.fill('DAMAGE')
    await name.press('Enter')
    await page.getByText('A role with that name already exists.').waitFor()
    for (let number = 4; number <= 16; number++) {
      await name.fill(`Role ${number}`)
      await name.press('Enter')
    }
    await page.getByText('Maximum of 15 roles reached.').waitFor()
    await button('Rename Role 15').press('Enter')
    await page.getByLabel('Rename Role 15').fill('Openers')
    await page.keyboard.press('Enter')
    await assertFocused(button('Rename Openers'))
    await button('Delete Openers role').press('Enter')
    await role('Openers').waitFor({ state: 'detached' })
    await until(async () => (await stored()).roles.length === 14, 'the roles')
  })

  test('keeps the select of a slot in hand while it is saved, and goes back when it is refused', async t => {
    const { core, page, formation } = await open(t)
    const slot = page.getByLabel('Slot 1 role')
    const saves: Partial<LiveArenaPolicy>[] = []
    const answers: (() => void)[] = []
    core.answers.saveLiveArenaSettings = (_: number, patch: Partial<LiveArenaPolicy>) =>
      new Promise((_, refuse) => {
        saves.push(patch)
        answers.push(() => refuse(new Error('Invalid Live Arena policy update.')))
      })
    await slot.focus()
    for (const role of ['Damage', 'Utility', 'Damage', 'Utility']) await slot.selectOption(role)
    await assertFocused(slot)
    await formation.getByRole('listitem').nth(2).getByText('Utility').waitFor()
    answers[0]?.()
    await until(() => saves.length === 2, 'the last choice')
    answers[1]?.()
    await page.getByText('Invalid Live Arena policy update.').waitFor()
    assert.deepEqual(
      saves.map(({ slotRoles }) => slotRoles?.[0]),
      ['damage', 'utility'],
    )
    assert.equal(await slot.inputValue(), 'support')
  })

  test('finds bans by name, orders them, and hands the focus on when one is removed', async t => {
    const { page, button, stored } = await open(t, { selectedTags: [TAG_I] })
    await page.getByRole('tab', { name: 'Bans & Leaders' }).click()
    const search = page.getByLabel('Filter Legendary and Mythical champions for ban list')
    for (const text of ['ly', '', 'ar', 'mar']) {
      await search.fill(text)
      await search.press('Enter')
    }
    const bans = page.getByRole('list', { name: 'Enemy ban priority list' })
    assert.deepEqual(await bans.locator('.list-name').allInnerTexts(), ['Lyssandra', 'Arbiter', 'Marichka'])
    await assertFocused(search)
    await button('Reorder Marichka').press('Enter')
    await page.keyboard.press('ArrowUp')
    await page.keyboard.press('Enter')
    // It rests until the new order is saved.
    await button('Remove Lyssandra from ban priority').and(page.locator(':enabled')).press('Enter')
    await assertFocused(button('Remove Marichka from ban priority'))
    await until(async () => String((await stored()).banPriority) === '50,10', 'the bans')
    assert.deepEqual(await barriers(page), [])
  })
})
