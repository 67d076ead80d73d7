import assert from 'node:assert/strict'
import { suite, test } from 'node:test'
import { until } from './support/corvane.ts'
import { PlayedDay } from './support/played-day.ts'
import { assertFocused, sampleClients, windowsForTests } from './support/window-page.ts'

const open = windowsForTests()

suite('The fleet', { concurrency: 4 }, () => {
  test('Start changes its own card at once, and quick presses or a held key send one request', async t => {
    const { page, core, button } = await open(t, new PlayedDay())
    let answer = () => {}
    core.answers.setAccountBotRunning = async () => {
      await new Promise<void>(resolve => {
        answer = resolve
      })
      core.botStates[10200] = 'running'
      return { state: 'running' }
    }
    await button('Start Rowan').and(page.locator(':enabled')).waitFor()
    await button('Start Rowan').press('Enter')
    await button('Start Rowan').press('Enter')
    await page.keyboard.down('Enter')
    answer()
    await button('Stop Rowan').waitFor()
    await page.keyboard.down('Enter')
    await page.getByRole('region', { name: 'Fleet pulse: 1 Error, 1 Idle, 3 Stopped' }).waitFor()
    assert.ok(await button('Start Aster').isVisible())
    const starts = core.asked.filter(([method]) => method === 'setAccountBotRunning')
    assert.deepEqual(starts, [['setAccountBotRunning', { pid: 102, sessionId: 'session-102', accountId: 10200 }, true]])
  })

  test('A refusal stands on its card word for word until the next press', async t => {
    const { page, core, button } = await open(t, new PlayedDay())
    const refusal = 'ACTION_ACCOUNT_BUSY: Wait for the running command for this account to finish.'
    core.answers.setAccountBotRunning = () => {
      throw new Error(refusal)
    }
    await button('Start Aster').click()
    const alert = page.locator('.account-card').first().getByRole('alert')
    await alert.waitFor()
    assert.equal(await alert.textContent(), refusal)
    await button('Account details for Aster').press('Enter')
    await page.getByRole('group', { name: 'Account details for Aster' }).getByText(refusal).waitFor()
    assert.equal(await alert.count(), 1, 'said once')
    await page.keyboard.press('Escape')
    core.answers.setAccountBotRunning = () => ({ state: 'running' })
    await button('Start Aster').click()
    await alert.waitFor({ state: 'detached' })
  })

  test('Pause lasts as long as the operator prefers, counts down, and can be resumed', async t => {
    const { page, core, button } = await open(t, new PlayedDay())
    core.botStates[10100] = 'running'
    core.answers.pauseDailyRoutine = identity => {
      const since = new Date().toISOString()
      core.routines[10100] = { control: { mode: 'paused', since, waiting: false, pauseUntil: Date.now() + 900_000 } }
      return core.routineOf(identity)
    }
    core.answers.resumeDailyRoutine = identity => {
      const { control } = core.routineOf(identity)
      core.routines[10100] = { control: { ...control, resumePending: true } }
      return core.routineOf(identity)
    }
    const duration = 'until you resume it. Default pause duration in the Settings changes that.'
    await page.getByTitle(`Pause Aster ${duration}`).waitFor()
    await button('Pause Aster').press('Enter')
    await page.getByRole('timer', { name: /^Pause remaining 1[45]:/ }).waitFor()
    await button('Resume Aster').press('Enter')
    await assertFocused(page.getByRole('button', { name: 'Resuming Aster', disabled: true }))
    const preset = core.asked.find(([method]) => method === 'pauseDailyRoutine')?.[2]
    assert.equal(preset, 'until-resumed')
  })

  test('A page that is loaded anew still knows whose game it is that does not answer', async t => {
    const { page, core, button } = await open(t, new PlayedDay())
    core.botStates[10200] = 'running'
    await button('Stop Rowan').waitFor()
    const events = [{ at: '2026-01-01T00:00:00Z', kind: 'lifecycle', message: 'Observer spawning' } as const]
    const { clients } = core.workspace
    core.change(clients.map(client => (client.pid === 102 ? { ...client, result: null, events } : client)))
    await page.reload()
    await button('Stop Rowan').waitFor()
    await button('Stuck. Status details for Rowan').waitFor()
  })

  test('However many accounts hang in the strip, one that needs the operator says why', async t => {
    for (const count of [3, 7, 12]) {
      const core = new PlayedDay(sampleClients(count))
      core.answers.setMiniMode = () => null
      const [first] = core.workspace.clients
      if (first) first.result = { ok: false, code: 'ENGINE_CONNECT_REFUSED', message: 'No answer.' }
      const { page, button } = await open(t, core)
      await button('Mini mode').click()
      const card = page.locator('.account-card[data-state="error"]').first()
      await card.getByText('Engine silent', { exact: true }).waitFor()
      await page.close()
    }
  })

  test('A game can be ended from its card while its read is fresh, but never a made-up one', async t => {
    for (const mode of ['demo', 'live'] as const) {
      const { page, core, button } = await open(t, new PlayedDay(sampleClients(1)))
      core.workspace.mode = mode
      core.answers.terminateRaidClient = () => null
      await button('Account details for Aster').press('Enter')
      const kill = button('Kill Raid client')
      await kill.and(page.locator(mode === 'demo' ? ':disabled' : ':enabled')).waitFor()
      if (mode === 'live') await kill.click()
      const ended = () => core.asked.some(([method]) => method === 'terminateRaidClient')
      if (mode === 'live') await until(ended, 'the request')
      await page.close()
    }
  })
})
