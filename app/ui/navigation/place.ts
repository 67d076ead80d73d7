import type { RunOrderArea } from '../../shared/run-order.ts'
import { isDeveloperView, type WindowView } from './window-views.ts'

/** Where the operator is in the window. */
export interface Place {
  /** The client that everything but the rail is about */
  pid: number | null
  view: WindowView
  /** The editor in the right pane; without one the daily overview stands there. */
  editor: OpenEditor | null
  /** Who asked for the daily overview last; a new object with each request */
  overviewRequest: { opener: HTMLElement } | null
}

export type OpenEditor = (
  | { kind: 'area'; area: RunOrderArea }
  | { kind: 'account-settings' }
  | { kind: 'workspace-settings' }
) & {
  /** The editor’s own choice when absent */
  tab?: string
  /** The control that gets the focus back */
  opener: HTMLElement | null
}

export type Move =
  | { to: 'client'; pid: number }
  /** The chosen client has left, or none was there yet. */
  | { to: 'next-client'; pid: number | null }
  | { to: 'view'; view: WindowView }
  | { to: 'overview'; pid: number; opener: HTMLElement }
  | { to: 'area'; area: RunOrderArea; opener: HTMLElement | null; tab?: string }
  | { to: 'account-settings'; pid: number; opener: HTMLElement }
  | { to: 'workspace-settings'; opener: HTMLElement | null; tab?: string }
  | { to: 'tab'; tab: string }
  /** Back from the editor to the daily overview */
  | { to: 'close' }

export type Go = (move: Move) => void

export const START: Place = { pid: null, view: 'run', editor: null, overviewRequest: null }

export function moved(place: Place, move: Move): Place {
  switch (move.to) {
    case 'client':
      return { ...place, pid: move.pid }
    case 'next-client': {
      // What was edited for one account is not for the next.
      const keepsEditor = place.pid === null || place.editor?.kind === 'workspace-settings'
      return { ...place, pid: move.pid, editor: keepsEditor ? place.editor : null }
    }
    case 'view':
      if (isDeveloperView(move.view) && !window.api.developerTools) return place
      return { ...place, view: move.view, editor: null }
    case 'overview':
      return { pid: move.pid, view: 'run', editor: null, overviewRequest: { opener: move.opener } }
    case 'area': {
      const { area, opener } = move
      // The editor that is open already stays on its tab.
      const open = place.editor?.kind === 'area' && place.editor.area === area ? place.editor : null
      return { ...place, editor: { kind: 'area', area, opener, tab: move.tab ?? open?.tab } }
    }
    case 'account-settings':
      return { ...place, pid: move.pid, view: 'run', editor: { kind: 'account-settings', opener: move.opener } }
    case 'workspace-settings':
      return { ...place, editor: { kind: 'workspace-settings', opener: move.opener, tab: move.tab } }
    case 'tab':
      return place.editor ? { ...place, editor: { ...place.editor, tab: move.tab } } : place
    case 'close':
      return { ...place, editor: null }
  }
}
