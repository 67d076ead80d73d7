import { useEffect } from 'react'
import { useLatest } from '../feeds/keyed.ts'

/** Moves the focus without moving the page. */
export function focusQuietly(element: Element | null | undefined): void {
  if (element instanceof HTMLElement) element.focus({ preventScroll: true })
}

/** Focuses the opener or, once it is gone, the first of the others, to which the page may have to scroll. */
export function focusFirstOf(opener: HTMLElement | null, ...others: (HTMLElement | null | undefined)[]): void {
  if (canTakeFocus(opener)) focusQuietly(opener)
  else others.find(canTakeFocus)?.focus()
}

function canTakeFocus(element: HTMLElement | null | undefined): boolean {
  return Boolean(element?.isConnected && element.getClientRects().length > 0 && !element.closest('[hidden], [inert]'))
}

/** What Escape closes by itself. Inside of `:is` a part that the browser does not know does no harm. */
const OPEN = ':is(dialog[open], :popover-open, select:open)'

/** Escape is for the pane when nothing else has a use for it: a field that uses it prevents its default. */
export function useEscape(active: boolean, close: () => void): void {
  const latest = useLatest(close)
  useEffect(() => {
    if (!active) return
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented) return
      const field = document.activeElement
      if (document.querySelector(OPEN) || isFilledSearch(field)) return
      event.preventDefault()
      // A field takes what was typed when it is left.
      if (field instanceof HTMLElement) field.blur()
      latest.current()
    }
    addEventListener('keydown', onKeyDown)
    return () => removeEventListener('keydown', onKeyDown)
  }, [active, latest])
}

/** Escape empties it. */
function isFilledSearch(field: Element | null): boolean {
  return field instanceof HTMLInputElement && field.type === 'search' && field.value !== ''
}
