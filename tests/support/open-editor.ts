import type { TestContext } from 'node:test'
import type { RunOrderArea } from '../../app/shared/run-order.ts'
import { DemoCore } from './demo-core.ts'
import { windowsForTests } from './window-page.ts'

interface Opening {
  area: RunOrderArea
  /** The name of the sample account */
  account?: string
  tab?: string
  answers?: DemoCore['answers']
}

/** Opens the editors of areas in the window, each beside a core in demo mode of its own. */
export function editorsForTests() {
  const openWindow = windowsForTests()
  return async (t: TestContext, { area, account = 'Aster', tab, answers = {} }: Opening) => {
    const core = new DemoCore()
    t.after(() => core.stop())
    Object.assign(core.answers, answers)
    const { page, button } = await openWindow(t, core)
    core.page = page
    page.setDefaultTimeout(20_000)
    await page.getByRole('tab', { name: account, exact: true }).click()
    await button(area).click()
    const editor = page.locator('.area-editor')
    if (tab) await editor.getByRole('tab', { name: tab }).click()
    const saves = () => core.asked.filter(([method]) => method.startsWith('save')).map(([, , value]) => value)
    return { core, page, button, editor, saves }
  }
}
