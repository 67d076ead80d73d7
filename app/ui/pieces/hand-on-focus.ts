const FOCUSABLE = ':is(a[href], button, input, select, summary, [tabindex="0"]):not(:disabled, [tabindex="-1"])'

/**
 * For a control that disappears when it is pressed, or when what it asks for is done: the focus moves to what comes next
 * in its place, else to the heading of its view.
 */
export function handOnFocus(control: HTMLElement, done: Promise<unknown> = Promise.resolve()): void {
  const view = control.closest('dialog, aside, main') ?? document.body
  const stops = () => [...view.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(stop => stop.checkVisibility())
  const all = stops()
  const before = all.slice(0, all.indexOf(control))
  function handOn() {
    if (control.isConnected || document.activeElement !== document.body) return
    const now = stops()
    const last = before.findLast(stop => stop.isConnected && stop.checkVisibility())
    const next = now[last ? now.indexOf(last) + 1 : 0] ?? headingOf(view)
    next?.focus({ preventScroll: true })
  }
  // The page is drawn again before the next task.
  void done.then(() => setTimeout(handOn))
}

function headingOf(view: Element): HTMLElement | null {
  const heading = view.querySelector<HTMLElement>('h1, h2')
  heading?.setAttribute('tabindex', '-1')
  return heading
}
