import type { ActionRuns } from '../feeds/journal-mirror.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import type { Go } from './place.ts'

/**
 * What every panel about one account receives. Whose account it is stands in `client.identity`; its last read is
 * `okSnapshot(client.result)`. Time is not handed down: whoever shows it asks the clock.
 */
export interface AreaPanelProps {
  client: Client
  demo: boolean
  /** The action journal */
  journal: ActionRuns
  go: Go
}

/** Whoever keeps the choice of an editor’s tab. Without it the editor keeps it, and has no close control. */
export interface EditorTabProps {
  activeTabId?: string
  onTabChange?: (tab: string) => void
  onClose?: () => void
}

export interface EditorPanelProps extends AreaPanelProps, EditorTabProps {
  /** All that are open, for "Copy settings"; absent where nothing is copied. */
  clients?: Client[]
}
