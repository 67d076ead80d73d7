import { selectedAccountKey } from '../../feeds/account-identity.ts'
import type { ActionRuns } from '../../feeds/action-runs.ts'
import type { UiPreferences } from '../../feeds/preferences.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { areaSlug } from '../../pieces/banner/banner-art.ts'
import { AreaEditor } from '../../pieces/editor/area-editor.tsx'
import { EditorUnavailableNotice } from '../../pieces/message.tsx'
import type { EditorTabProps } from '../area-panel-props.ts'
import { runOrderRowId } from '../centre/run-order-list.tsx'
import { focusFirstOf } from '../focus.ts'
import { NotThereYet } from '../not-there-yet.tsx'
import type { Go, OpenEditor } from '../place.ts'
import { AreaEditorHost } from './area-editor-host.tsx'
import type { RightPaneDescriptor } from './right-pane.tsx'
import { WorkspaceSettingsEditor } from './workspace-settings.tsx'

export interface PaneSubject {
  /** The chosen one */
  client: Client | null
  demo: boolean
  journal: ActionRuns
  preferences: UiPreferences
  onPreferences: (preferences: UiPreferences) => void
  go: Go
}

/** The editor that is open, or else the daily overview. */
export function choosePane(editor: OpenEditor | null, subject: PaneSubject): RightPaneDescriptor {
  if (!editor) return dailyOverviewPane()
  const { go } = subject
  const tabProps = {
    activeTabId: editor.tab,
    onTabChange: (tab: string) => go({ to: 'tab', tab }),
    onClose: () => go({ to: 'close' }),
  }
  switch (editor.kind) {
    case 'area':
      return areaEditorPane(editor, subject, tabProps)
    case 'account-settings':
      return accountSettingsPane(editor, subject, tabProps)
    case 'workspace-settings':
      return workspaceSettingsPane(editor, subject, tabProps)
  }
}

function dailyOverviewPane(): RightPaneDescriptor {
  return {
    id: 'daily-overview',
    title: 'Daily overview',
    kind: 'overview',
    content: (
      <div className="pane-body">
        <NotThereYet what="The daily overview" />
      </div>
    ),
  }
}

type Opened<Kind> = OpenEditor & { kind: Kind }
type PaneTabProps = Required<Pick<EditorTabProps, 'onTabChange' | 'onClose'>> & EditorTabProps

function areaEditorPane(editor: Opened<'area'>, subject: PaneSubject, tabProps: PaneTabProps): RightPaneDescriptor {
  const { area, opener } = editor
  const { client, demo, journal, go } = subject
  const id = `area-editor-${areaSlug(area)}`
  const restoreFocus = () => {
    const row = document.getElementById(runOrderRowId(area))
    focusFirstOf(opener, row?.querySelector('button'), document.querySelector('h1'))
  }
  const pane = {
    id,
    title: area,
    kind: 'editor',
    accountScoped: true,
    onClose: tabProps.onClose,
    restoreFocus,
  } as const
  if (!client) {
    const notice = <EditorUnavailableNotice title="Settings unavailable" detail="No account selected." />
    return { ...pane, content: <div className="pane-body">{notice}</div> }
  }
  const panel = { area, client, demo, journal, go }
  const key = `${id}:${selectedAccountKey(client)}`
  return { ...pane, customHeader: true, content: <AreaEditorHost key={key} {...panel} {...tabProps} /> }
}

function accountSettingsPane(
  { opener }: Opened<'account-settings'>,
  { client }: PaneSubject,
  tabProps: PaneTabProps,
): RightPaneDescriptor {
  return {
    id: 'account-settings',
    title: 'Account Settings',
    kind: 'editor',
    customHeader: true,
    onClose: tabProps.onClose,
    restoreFocus: () => focusFirstOf(opener),
    content: (
      <AreaEditor
        key={selectedAccountKey(client)}
        areaId="account-settings"
        title="Account Settings"
        accountName={client?.name ?? 'No account selected'}
        accountContextLabel={null}
        tabs={[
          { id: 'rewards', label: 'Reward collection', content: <NotThereYet what="Reward collection" /> },
          { id: 'gear-sync', label: 'Gear sync', content: <NotThereYet what="Gear sync" /> },
        ]}
        {...tabProps}
      />
    ),
  }
}

function workspaceSettingsPane(
  { opener }: Opened<'workspace-settings'>,
  { client, preferences, onPreferences }: PaneSubject,
  tabProps: PaneTabProps,
): RightPaneDescriptor {
  const id = 'workspace-settings'
  const selectedAccount = client?.identity ? { id: client.identity.accountId, name: client.name } : null
  return {
    id,
    title: 'Settings',
    kind: 'editor',
    customHeader: true,
    onClose: tabProps.onClose,
    restoreFocus: () => focusFirstOf(opener, document.querySelector<HTMLElement>(`button[aria-controls="${id}"]`)),
    content: (
      <WorkspaceSettingsEditor
        preferences={preferences}
        onChange={onPreferences}
        selectedAccount={selectedAccount}
        {...tabProps}
      />
    ),
  }
}
