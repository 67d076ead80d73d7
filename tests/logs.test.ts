import assert from 'node:assert/strict'
import { suite, type TestContext, test } from 'node:test'
import type { AccountIdentity } from '../app/shared/observation.ts'
import { PlayedDay, sampleRun } from './support/played-day.ts'
import { assertFocused, sampleClients, windowsForTests } from './support/window-page.ts'

const openWindow = windowsForTests()

const at = (minutesAgo: number) => new Date(Date.now() - minutesAgo * 60_000).toISOString()
const fight = (result: string) => ({
  at: at(2),
  kind: 'arena-fight',
  battle: { championIds: [], playerName: 'Rae', clanName: '', result },
})

async function open(t: TestContext, runs: PlayedDay['runs'], clients = sampleClients()) {
  const core = new PlayedDay(clients)
  core.runs = runs
  const opened = await openWindow(t, core)
  const rows = opened.page.getByRole('region', { name: /^Activity Chronicle for/ }).getByRole('listitem')
  return { ...opened, rows }
}

suite('What was done', { concurrency: 4 }, () => {
  test('The Chronicle tells the latest news in one line, and all of the account’s day behind it', async t => {
    const gearSync = { at: at(1), kind: 'gear-sync' as const, message: 'Squad gear synced.', accountId: 10100 }
    const [first, ...others] = sampleClients()
    assert.ok(first)
    const runs = [
      sampleRun('won', { action: 'classic-arena-farm', summaries: [fight('win')], finishedAt: at(2) }),
      sampleRun('idle', { output: 'gem-mine: settled collected=0' }),
      sampleRun('failed', { status: 'failed', output: 'gem-mine: something new', finishedAt: at(3) }),
      // The same game showed another account earlier.
      sampleRun('foreign', { accountId: 777, finishedAt: at(0) }),
    ]
    const { page, button, rows } = await open(t, runs, [{ ...first, events: [gearSync] }, ...others])
    const ticker = button('Latest activity: Squad gear synced. · Open Activity Chronicle')
    await ticker.click()
    await assertFocused(button('Collapse Activity Chronicle'))
    assert.equal(await rows.count(), 3)
    for (const [filter, text] of [
      ['Wins', 'Classic Arena fight won against Rae'],
      ['Errors', 'gem-mine: something new'],
    ] as const) {
      await button(filter).click()
      await rows.getByText(text).waitFor()
      assert.equal(await rows.count(), 1)
    }
    await button(/^Technical details for Gem mine collection/).click()
    const details = page.getByText('failed\ngem-mine\ngem-mine: something new')
    await details.waitFor()
    await button('Collapse Activity Chronicle').click()
    await details.waitFor({ state: 'detached' })
    await button(/Open Activity Chronicle$/).click()
    await details.waitFor()
    await page.getByRole('tab', { name: 'Rowan' }).click()
    await page.getByText('No actions journaled yet for Rowan').first().waitFor()
  })

  test('However long the latest news is, a narrow window keeps the way to the whole log beside it', async t => {
    const { page, button } = await open(t, [sampleRun('long', { output: `gem-mine: ${'unexpected '.repeat(30)}` })])
    await page.setViewportSize({ width: 560, height: 700 })
    await button(/^Latest activity: .*unexpected/).waitFor()
    const log = await button('Open Actions log').boundingBox()
    assert.ok(log && log.x + log.width <= 560 && log.height < 30, JSON.stringify(log))
  })

  test('The Chronicle’s height follows the keys and the pointer, within its bounds', async t => {
    const { page, button, rows } = await open(t, [sampleRun('one')])
    await button(/Open Activity Chronicle$/).click()
    await rows.waitFor()
    const seam = page.getByRole('separator', { name: 'Resize Activity Chronicle' })
    await seam.press('ArrowUp')
    assert.equal(await seam.getAttribute('aria-valuenow'), '200')
    const heightAfterDrag = async (to: number) => {
      // Waits until the seam has come to rest.
      await seam.hover()
      await page.mouse.down()
      await page.mouse.move(600, to, { steps: 3 })
      await page.mouse.up()
      return (await page.getByRole('region', { name: 'Account Activity Chronicle' }).boundingBox())?.height
    }
    assert.equal(await heightAfterDrag(100), 440)
    assert.equal(await seam.getAttribute('aria-valuenow'), '440')
    await page.getByRole('tab', { name: 'Rowan' }).click()
    await page.getByText('No actions journaled yet for Rowan').first().waitFor()
    assert.equal(await heightAfterDrag(700), 76)
  })

  test('The Actions log shows long histories page by page, and remembers how much each account wants to read', async t => {
    const runs = Array.from({ length: 450 }, (_, index) =>
      sampleRun(`run ${index}`, { output: `gem-mine: number ${index}` }),
    )
    const { page, button } = await open(t, runs)
    await button('Open Actions log').click()
    const lines = page.getByRole('log', { name: 'Actions log console' }).getByRole('listitem')
    await page.getByText('Showing newest 200 of 450 runs.').waitFor()
    assert.equal(await lines.count(), 200)
    await button('Show older runs (250 remaining)').click()
    await button('Show older runs (50 remaining)').press('Enter')
    await assertFocused(page.getByRole('heading', { name: 'Actions log' }))
    assert.equal(await lines.count(), 450)
    await page.getByLabel('Verbosity').selectOption('Diagnostic')
    await page
      .locator('pre')
      .getByText(/^gem-mine: number \d+$/)
      .first()
      .waitFor()
    await page.reload()
    await button('Open Actions log').click()
    await page
      .locator('pre')
      .getByText(/^gem-mine: number \d+$/)
      .first()
      .waitFor()
  })

  test('What the engine printed is shown whole, whatever its line ends', async t => {
    const { page, button } = await open(t, [sampleRun('windows', { output: 'gem-mine: first\r\ngem-mine: last\r\n' })])
    await button('Open Actions log').click()
    await page.getByLabel('Verbosity').selectOption('Diagnostic')
    await page.locator('pre').getByText('gem-mine: first').getByText('gem-mine: last').waitFor()
  })

  test('A game that ended while its account was started is told in red until that is read', async t => {
    const { page, core, button, rows } = await open(t, [sampleRun('one')])
    const gameEndedAt = at(0)
    core.answers.getAccountBotStatus = ({ accountId }: AccountIdentity) =>
      accountId === 10200 ? { state: 'stopped', gameEndedAt } : { state: 'stopped' }
    await button('Account details for Rowan').waitFor()
    // Ember was stopped before.
    core.change(core.workspace.clients.filter(({ pid }) => pid !== 102 && pid !== 104))
    const message = 'Rowan is no longer played: its game has ended.'
    const ticker = button(`Latest activity: ${message} · Open Activity Chronicle`)
    await ticker.waitFor()
    await page.reload()
    await ticker.click()
    const alarm = rows.filter({ hasText: message })
    await alarm.locator('[data-state="error"]').waitFor()
    await button('Errors').click()
    assert.equal(await rows.count(), 1, 'stands under every filter')
    await button(`Read: ${message}`).click()
    await alarm.waitFor({ state: 'detached' })
    await button('Collapse Activity Chronicle').click()
    await button(/^Latest activity: No result details recorded/).waitFor()
  })

  test('The strip tells of ended games, too, in one line until it is read', async t => {
    const { page, core, button } = await open(t, [])
    core.answers.getAccountBotStatus = () => ({ state: 'stopped', gameEndedAt: at(0) })
    core.answers.setMiniMode = () => null
    await button('Account details for Rowan').waitFor()
    await button('Mini mode').click()
    core.change(core.workspace.clients.filter(({ pid }) => pid !== 102 && pid !== 104))
    const alarm = page.getByRole('alert')
    await alarm.locator('[data-state="error"]', { hasText: '2 games ended' }).waitFor()
    assert.match(await alarm.innerText(), /Rowan/)
    await button('Read').click()
    await alarm.waitFor({ state: 'detached' })
    await button('Full workspace').click()
    await button(/^No actions journaled yet/).waitFor()
  })

  test('Nobody is told of an ended game any more once its account is played again', async t => {
    const { core, button } = await open(t, [sampleRun('one')])
    const { clients } = core.workspace
    const ended = { state: 'stopped', gameEndedAt: at(0) }
    core.answers.getAccountBotStatus = () => ended
    await button('Account details for Rowan').waitFor()
    core.change(clients.filter(({ pid }) => pid !== 102))
    const alarm = button(/^Latest activity: Rowan is no longer played/)
    await alarm.waitFor()
    const again = clients.map(client => (client.pid === 102 ? { ...client, sessionId: 'again' } : client))
    core.change(again)
    await button('Account details for Rowan').waitFor()
    assert.ok(await alarm.isVisible(), 'the game alone is back')
    core.answers.getAccountBotStatus = () => ({ state: 'running' })
    core.change([...again])
    await alarm.waitFor({ state: 'detached' })
  })

  test('An export names its file or its fault; a cancelled one says nothing', async t => {
    const { page, core, button } = await open(t, [sampleRun('one')])
    await button('Open Actions log').click()
    core.answers.exportActionLog = () => null
    await button('Export logs').click()
    core.answers.exportActionLog = () => 'log.txt'
    await button('Export logs').click()
    await page.getByRole('status').getByText('Saved log.txt.').waitFor()
    core.answers.exportActionLog = () => {
      throw new Error('Could not save the log (EACCES). Try another location.')
    }
    await button('Export logs').click()
    await page.getByRole('alert').getByText('Could not save the log (EACCES). Try another location.').waitFor()
    assert.equal(await page.getByText('Saved log.txt.').count(), 0)
    assert.deepEqual(
      core.asked.find(([method]) => method === 'exportActionLog'),
      ['exportActionLog', 101, 'session-101', 10100],
    )
  })
})
