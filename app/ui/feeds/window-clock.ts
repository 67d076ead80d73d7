import { useSyncExternalStore } from 'react'
import { Listenable } from './listenable.ts'
import { isWindowHidden, watchWindowVisibility } from './window-visibility.ts'

/*
 * The one clock of the window. Time is not handed down from view to view: whoever shows it asks here, so that nothing
 * else is drawn again when a second has passed.
 */

const TICK_MS = 1000

const time = new Listenable(Date.now())
let running = false

/** The time, renewed every second while the window is seen. */
export function useTickingNow(enabled = true): number {
  return useSyncExternalStore(enabled ? subscribe : never, () => time.state)
}

/** Something that depends on the time: draws again only when the answer changes. It must be a plain value. */
export function useTimed<Answer extends string | number | boolean | null>(answer: (now: number) => Answer): Answer {
  return useSyncExternalStore(subscribe, () => answer(time.state))
}

/** The time, for something that depends on it only through the answer: draws again only when that changes. */
export function useNowWhen(answer: (now: number) => string | number): number {
  useTimed(answer)
  return time.state
}

/** For views that every sample draws again: they need the clock only when samples fail to come. */
export function tenSeconds(now: number): number {
  return Math.floor(now / 10_000)
}

function subscribe(listener: () => void): () => void {
  if (!running) start()
  return time.subscribe(listener)
}

/** Once started it goes on: a clock that stood still would first show an old time to whoever asks next. */
function start(): void {
  running = true
  let timer: ReturnType<typeof setInterval> | undefined
  const tick = () => time.renew(Date.now())
  const follow = () => {
    clearInterval(timer)
    if (isWindowHidden()) return
    tick()
    timer = setInterval(tick, TICK_MS)
  }
  follow()
  watchWindowVisibility(follow)
}

function never(): () => void {
  return () => {}
}
