import { openBrowser, openWindow } from '../support/window-page.ts'
import type { WindowlessCore } from '../support/windowless-core.ts'

export type DayWindow = Awaited<ReturnType<typeof openDayWindow>>

/**
 * The window beside the fleet that plays. Its timers keep real time, so it looks up about twice in a minute of the day.
 */
export async function openDayWindow(core: WindowlessCore) {
  // A time limit would be over in a moment here.
  const browser = await openBrowser({ timeout: 0 })
  const answer = (method: string, args: never[]) => core.handle(method, args)
  const page = await openWindow(browser, { answer }, { timeout: 0 })
  const session = await page.context().newCDPSession(page)
  return {
    /** Tells the page what time it is. */
    setTime: () => page.clock.setSystemTime(Date.now()),
    /** What its scripts and its elements take. */
    async measureHeap(): Promise<number> {
      await session.send('HeapProfiler.collectGarbage')
      const { usedSize, embedderHeapUsedSize, backingStorageSize } = await session.send('Runtime.getHeapUsage')
      return usedSize + embedderHeapUsedSize + backingStorageSize
    },
    close: () => browser.close(),
  }
}
