let minimized = false

/** A page need not notice that its window is minimised: the core says so. */
export function followMinimizing(): void {
  window.api.onMinimizedChanged(active => {
    minimized = active
    document.dispatchEvent(new Event('visibilitychange'))
  })
}

/** Nothing is read and no clock ticks for a window that nobody sees. A headless window counts as seen. */
export function isWindowHidden(): boolean {
  return minimized || (!window.api.headlessWindow && document.visibilityState === 'hidden')
}

/** Calls the listener with every change, in either direction. */
export function watchWindowVisibility(listener: () => void): () => void {
  document.addEventListener('visibilitychange', listener)
  return () => document.removeEventListener('visibilitychange', listener)
}
