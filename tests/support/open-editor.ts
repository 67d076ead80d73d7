import type { TestContext } from 'node:test'
import type { Browser } from 'playwright-core'
import type { RunOrderArea } from '../../app/shared/run-order.ts'
import { DemoCore } from './demo-core.ts'
import { openWindow } from './window-page.ts'

export interface Opening {
  area: RunOrderArea
  /** The name of the sample account */
  account?: string
  tab?: string
  answers?: DemoCore['answers']
}

/** The editor of an area in the window, beside a core in demo mode. */
export async function openEditor(
  t: TestContext,
  browser: Browser,
  { area, account = 'Aster', tab, answers = {} }: Opening,
) {
  const core = new DemoCore()
  Object.assign(core.answers, answers)
  const page = await openWindow(browser, core)
  core.page = page
  t.after(async () => {
    await page.close()
    core.stop()
  })
  page.setDefaultTimeout(5000)
  await page.getByRole('tab', { name: account, exact: true }).click()
  await page.getByRole('button', { name: area }).click()
  const editor = page.locator('.area-editor')
  if (tab) await editor.getByRole('tab', { name: tab }).click()
  const saves = () => core.asked.filter(([method]) => method.startsWith('save')).map(([, , value]) => value)
  return { core, page, editor, saves }
}
