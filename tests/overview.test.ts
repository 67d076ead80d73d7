import assert from 'node:assert/strict'
import { suite, test } from 'node:test'
import { quest } from '../app/shared/quests/test-quests.ts'
import { nextMidnight, utcDay } from '../app/shared/time.ts'
import { PlayedDay } from './support/played-day.ts'
import { assertFocused, sampleClients, windowsForTests } from './support/window-page.ts'

const open = windowsForTests()

suite('The daily overview', { concurrency: 4 }, () => {
  test('tells what is left, never takes unread for zero, and keeps all of it open when a read fails', async t => {
    const core = new PlayedDay(sampleClients(1))
    const state = core.workspace.clients[0]?.result?.ok ? core.workspace.clients[0].result.snapshot.state : null
    assert.ok(state?.Account)
    state.Account.ClassicTokens = null
    const deadline = new Date(nextMidnight(Date.now())).toISOString()
    const sale = { Class: 'QuestCompletionByAction', Code: 25, CountRequired: 5, CountCollected: 2 }
    state.Quests = { TotalCount: 1, Quests: [quest(5_366_003, [sale], { QuestId: 9, TimeDeadlineUtc: deadline })] }
    const { page, button } = await open(t, core)
    const arenas = page.getByRole('table', { name: 'Arena wins and tokens' })
    await arenas.getByRole('row', { name: 'Classic Arena Not recorded Not read Not read' }).waitFor()
    await page.getByText('Advanced quest requirements').click()
    await page.getByText('2/5 - settings unavailable').waitFor()
    await button('Gear Selling settings').click()
    await page.getByRole('tab', { name: 'Gear Selling', selected: true }).waitFor()
    await page.keyboard.press('Escape')
    await assertFocused(button('Gear Selling settings'))
    const [client] = core.workspace.clients
    if (client) client.result = { ok: false, code: 'ENGINE_TIMEOUT', message: 'No answer.' }
    await page.getByRole('region', { name: 'Resources' }).getByText('ENGINE_TIMEOUT').waitFor()
    await page.getByText('2/5 - settings unavailable').waitFor()
    await arenas.getByRole('row', { name: 'Tag Team Arena Not recorded Not read 10' }).waitFor()
  })

  test('leads to the history of the resources, whose days open and close with exact sums', async t => {
    const core = new PlayedDay(sampleClients(1))
    const today = utcDay(Date.now())
    core.answers.getResourceHistoryDays = () => [{ day: today, amountIn: 1200, amountOut: 3 }]
    core.answers.getResourceHistoryMonth = () => [{ resourceTypeId: 2, amountIn: 2n ** 63n, amountOut: 1n }]
    core.answers.getResourceHistoryDay = () => [{ resourceTypeId: 2, amountIn: 1200, amountOut: 3 }]
    const { page, button } = await open(t, core)
    await button('Resource history').click()
    await page.getByText('1 day with recorded balance changes. Select a day to see its details.').waitFor()
    await page.getByRole('cell', { name: '+9,223,372,036,854,775,807' }).waitFor()
    await page.getByTitle('1,200 in · 3 out').press('Enter')
    await page
      .getByRole('region', { name: `Resource in and out for ${today}` })
      .getByText('+1,197')
      .waitFor()
    await assertFocused(button('Back to calendar'))
    await button('Back to calendar').press('Enter')
    await assertFocused(button('Previous month'))
  })
})
