import type { ReactNode } from 'react'

/** What the right pane shows: the daily overview, or an editor in its place. */
export interface RightPaneDescriptor {
  /** Also the banner slot of its picture */
  id: string
  title: string
  kind: 'overview' | 'editor'
  /** The header names the account. */
  accountScoped?: boolean
  /** The content draws the header and its close control. */
  customHeader?: boolean
  headerMeta?: ReactNode
  onClose?: () => void
  /** Gives the focus back when the editor has closed. */
  restoreFocus?: () => void
  /** A function learns whether anybody can see the pane. */
  content: ReactNode | ((visible: boolean) => ReactNode)
}
