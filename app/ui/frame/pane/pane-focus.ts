import { type RefObject, useLayoutEffect, useRef } from 'react'
import { focusQuietly } from '../focus.ts'

const CLOSE_CONTROL = '[data-pane-close="true"]'

/** What the focus follows */
interface PaneLayout {
  paneId: string
  isEditor: boolean
  /** The pane lies over the centre. */
  overlay: boolean
  narrow: boolean
  heading: string
  /** Made on an account’s card, which keeps the focus where the overview stands open already. */
  overviewRequest: object | null
  /** Gives the focus back when the pane has closed. */
  restoreFocus: (() => void) | undefined
}

interface FocusTargets {
  pane: RefObject<HTMLElement | null>
  heading: RefObject<HTMLElement | null>
}

/**
 * The focus goes to the heading of a new view, into a pane that opens, and back to where it came from when the pane
 * closes.
 */
export function usePaneFocus(layout: PaneLayout, targets: FocusTargets, enabled: boolean): void {
  const before = useRef({ ...layout, overlay: false })
  const waiting = useRef<MutationObserver>(undefined)

  useLayoutEffect(() => {
    if (!enabled) return
    const was = before.current
    before.current = layout
    const asked = was.overviewRequest !== layout.overviewRequest
    const opened = layout.isEditor && !(was.isEditor && was.paneId === layout.paneId)
    const covered = layout.overlay && (asked || !was.overlay)
    const uncovered = was.overlay && !layout.overlay && layout.narrow
    const closed = uncovered || (was.isEditor && !layout.isEditor)
    const headed = was.heading !== layout.heading
    if (!opened && !covered && !closed && !headed) return

    waiting.current?.disconnect()
    if (opened || covered) waiting.current = focusCloseControl(targets.pane.current)
    else if (headed && !asked) focusQuietly(targets.heading.current)
    else if (!asked) was.restoreFocus?.()
  })
}

/** At once, or as soon as the content of the pane has loaded. */
function focusCloseControl(pane: HTMLElement | null): MutationObserver | undefined {
  const control = pane?.querySelector(CLOSE_CONTROL)
  if (!pane || control) return void focusQuietly(control)
  const observer = new MutationObserver(() => {
    const added = pane.querySelector(CLOSE_CONTROL)
    if (added) observer.disconnect()
    focusQuietly(added)
  })
  observer.observe(pane, { childList: true, subtree: true })
  return observer
}
