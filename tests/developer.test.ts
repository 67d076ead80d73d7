import assert from 'node:assert/strict'
import { suite, type TestContext, test } from 'node:test'
import type { ObservedClientView } from '../app/shared/observation.ts'
import { PlayedDay } from './support/played-day.ts'
import { assertFocused, barriers, sampleClients, windowsForTests } from './support/window-page.ts'

const openWindow = windowsForTests()

async function open(t: TestContext, clients: ObservedClientView[], view?: string) {
  const opened = await openWindow(t, new PlayedDay(clients), { developerTools: true })
  await opened.button('Developer tools').click()
  if (view) await opened.button(view).click()
  return opened
}

suite('Developer tools', { concurrency: 4 }, () => {
  test('show all that was read of a game, and warn of a build that the engine does not know', async t => {
    const clients = sampleClients(2)
    const digest = 'ab'.repeat(32)
    for (const { result } of clients) {
      if (!result?.ok) continue
      result.snapshot.state.GameAssemblySha256 = digest
      result.snapshot.state.QuestsError = 'LAYOUT_BUILD_UNSUPPORTED: Quests are not read on this build.'
      result.snapshot.state.Quests = null
    }
    const { page, button } = await open(t, clients)
    const report = page.getByRole('alert').filter({ hasText: `sha256 ${digest}` })
    await report.getByText('Refused codes: LAYOUT_BUILD_UNSUPPORTED · Affected: quests').waitFor()
    for (const summary of await page.locator('.page summary').all()) await summary.click()
    await page.locator('.page .refusal').getByText('LAYOUT_BUILD_UNSUPPORTED: Quests').waitFor()
    await page.getByText('"reader_version": "fixture"').waitFor()
    assert.deepEqual(await barriers(page), [])
    await button('Back to Run order').click()
    await page.getByRole('alert').filter({ hasText: 'Build digest unadmitted (2 clients)' }).waitFor()
  })

  test('open at the client whose build is unknown, but not from the mini mode', async t => {
    const clients = sampleClients(2)
    const { result } = clients[1] ?? {}
    assert.ok(result?.ok)
    Object.assign(result.snapshot.state, {
      GameAssemblySha256: 'cd'.repeat(32),
      ViewsError: 'LAYOUT_BUILD_UNSUPPORTED',
    })
    const { page, core, button } = await openWindow(t, new PlayedDay(clients), { developerTools: true })
    core.answers.setMiniMode = () => null
    await button('Mini mode').click()
    await page.getByText('Build digest unadmitted').waitFor()
    assert.equal(await button('Open Observation').count(), 0)
    await button('Full workspace').click()
    await button('Open Observation').click()
    await page.getByText('Refused codes: LAYOUT_BUILD_UNSUPPORTED · Affected: views').waitFor()
    await page.getByRole('tab', { name: 'Rowan', selected: true }).waitFor()
  })

  test('find events by kind and word, and put markers into a recording', async t => {
    const [first] = sampleClients(1)
    assert.ok(first)
    const event = (kind: 'marker' | 'change', message: string) => ({ at: new Date().toISOString(), kind, message })
    const events = [event('marker', 'BOSS gate'), event('marker', 'ladder'), event('change', 'boss keys')]
    const { page, core, button } = await open(t, [{ ...first, events }], 'Events')
    await button('markers').click()
    await page.getByPlaceholder('Search events…').fill(' boss ')
    await page.getByText('1 of 3 events shown · newest first · recorded by the main process').waitFor()
    const marker = page.getByLabel('Marker for Aster / PID 101')
    await marker.and(page.locator(':disabled')).waitFor()
    core.workspace.recording.active = true
    core.answers.addMarker = () => null
    await marker.fill('  begun ')
    await marker.press('Enter')
    await page.getByText('Marker recorded for PID 101.').waitFor()
    await assertFocused(marker)
    assert.deepEqual(
      core.asked.find(([method]) => method === 'addMarker'),
      ['addMarker', 101, 'begun'],
    )
  })

  test('lay pictures into banners, and keep them as presets', async t => {
    const opened = await openWindow(t, new PlayedDay(sampleClients(1)), { developerTools: true })
    const { page, core, button } = opened
    core.answers['bannerGallery.list'] = () => null
    await button('Developer tools').click()
    await button('Dev Settings').click()
    await button('Banner Gallery').click()
    await page.getByPlaceholder('Search artwork').fill('dark elves')
    await button('Dark Elves').click()
    await page.getByLabel('Preset name').fill('Winter')
    await button('Save & apply preset').click()
    await page.getByText('Saved and applied Winter.').waitFor()
    await button('Update & apply preset').waitFor()
    const preset = page.getByLabel('Preset', { exact: true })
    await preset.selectOption('Built-in default')
    await page.getByLabel('Preset name').fill('winter')
    await button('Save & apply preset').click()
    await page.getByText('Select Winter in Preset to update it, or enter another name.').waitFor()
    await preset.selectOption('Winter')
    await page.getByLabel('Preset name').fill('winter')
    await button('Update & apply preset').click()
    await page.getByText('Saved and applied winter.').waitFor()
    assert.equal(await preset.inputValue(), 'preset/Winter')
    assert.deepEqual(await barriers(page), [])
    await button('Close').click()
    await assertFocused(button('Banner Gallery'))
    await button('Back to Run order').click()
    await page.locator('.board-head img[src$="dark-elves.webp"]').waitFor()
  })
})
