const FOCUSABLE = ':is(a[href], button, input, select, summary, [tabindex="0"]):not(:disabled, [tabindex="-1"])'

/**
 * For a control that disappears when it is pressed: the focus moves to what comes next in its place, else to the
 * heading of its view.
 */
export function handOnFocus(control: HTMLElement): void {
  const view = control.closest('dialog, aside, main') ?? document.body
  const stops = () => [...view.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(stop => stop.checkVisibility())
  const all = stops()
  const before = all.slice(0, all.indexOf(control))
  // The page is drawn again before the next task.
  setTimeout(() => {
    if (control.isConnected || document.activeElement !== document.body) return
    const now = stops()
    const last = before.findLast(stop => stop.isConnected && stop.checkVisibility())
    const next = now[last ? now.indexOf(last) + 1 : 0] ?? headingOf(view)
    next?.focus({ preventScroll: true })
  })
}

function headingOf(view: Element): HTMLElement | null {
  const heading = view.querySelector<HTMLElement>('h1, h2')
  heading?.setAttribute('tabindex', '-1')
  return heading
}
