import type { Pushes } from '../../shared/requests.ts'
import { followMinimizing } from './window-visibility.ts'

/** Just enough of a page for feeds that run without a browser. Answers the requests that it is given. */
export function stubPage(requests: Record<string, unknown> = {}) {
  const document = Object.assign(new EventTarget(), { visibilityState: 'visible' })
  let pushMinimized: (active: boolean) => void = () => {}
  const api = {
    ...requests,
    headlessWindow: false,
    onMinimizedChanged(listener: (active: Pushes['onMinimizedChanged']) => void) {
      pushMinimized = listener
      return () => {}
    },
  }
  Object.assign(globalThis, { document, window: { api } })
  followMinimizing()
  return { minimize: (active: boolean) => pushMinimized(active) }
}

/** Lets everything run that waits only for settled promises. */
export async function settle(): Promise<void> {
  for (let turn = 0; turn < 20; turn++) await Promise.resolve()
}
