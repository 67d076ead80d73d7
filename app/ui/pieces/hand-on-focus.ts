export const FOCUSABLE = ':is(a[href], button, input, select, summary, [tabindex="0"]):not(:disabled, [tabindex="-1"])'

/**
 * For a control that disappears or is disabled when it is pressed, or when what it asks for is done: the focus moves to
 * what comes next in its place, else to the heading of its view.
 */
export function handOnFocus(control: HTMLElement, done: Promise<unknown> = Promise.resolve()): void {
  const view = control.closest('dialog, aside, main') ?? document.body
  const stops = () => [...view.querySelectorAll<HTMLElement>(FOCUSABLE)]
  const all = stops()
  const before = all.slice(0, all.indexOf(control))
  function handOn() {
    if (control.isConnected && !control.matches(':disabled')) return
    if (document.activeElement !== document.body) return
    // Only a few are asked whether they are seen: for each, the browser lays out what it had left for later.
    const last = before.findLast(stop => stop.isConnected && stop.checkVisibility())
    const now = stops()
    const after = now.slice(last ? now.indexOf(last) + 1 : 0)
    const next = after.find(stop => stop.checkVisibility()) ?? headingOf(view)
    next?.focus({ preventScroll: true })
  }
  // The page is drawn again before the next task.
  void done.then(() => setTimeout(handOn))
}

/** The press of such a control. It may answer with a promise, when the control goes only then. */
export function handingOnFocus<Press extends { currentTarget: HTMLElement }>(
  press: (event: Press) => unknown,
): (event: Press) => void {
  return event => {
    const { currentTarget } = event
    handOnFocus(currentTarget, Promise.resolve(press(event)))
  }
}

/**
 * A key that is held presses one button, once. Meanwhile another one may have the focus, such as the Remove of the next
 * row, or Start has become Stop.
 */
export function ignoreHeldKey(): void {
  const ignore = (event: KeyboardEvent) => {
    if (event.repeat && event.key === 'Enter' && event.target instanceof HTMLButtonElement) event.preventDefault()
  }
  addEventListener('keydown', ignore, { capture: true })
}

function headingOf(view: Element): HTMLElement | null {
  const heading = view.querySelector<HTMLElement>('h1, h2')
  heading?.setAttribute('tabindex', '-1')
  return heading
}
