import type { ComponentType, ReactNode } from 'react'
import type { RunOrderArea } from '../../../shared/run-order.ts'
import { isValidated, okSnapshot } from '../../../shared/snapshot/reading.ts'
import { areaSlug } from '../../pieces/banner/banner-art.ts'
import { AreaEditor, AreaResourceItem } from '../../pieces/editor/area-editor.tsx'
import type { EditorTab } from '../../pieces/tabs.tsx'
import type { AreaPanelProps, EditorTabProps } from '../area-panel-props.ts'
import { NotThereYet } from '../not-there-yet.tsx'
import type { Go } from '../place.ts'

export interface AreaEditorSwitchProps extends AreaPanelProps, EditorTabProps {
  area: RunOrderArea
  go: Go
}

/** The editor of each area that has one. Those with a folder of their own are lazy units. */
const EDITORS: Partial<Record<RunOrderArea, ComponentType<AreaEditorSwitchProps>>> = {
  'Campaign quest': CampaignQuestEditor,
  'Dungeons & keeps': DungeonsEditor,
}

export function AreaEditorSwitch(props: AreaEditorSwitchProps) {
  const Editor = EDITORS[props.area] ?? EditorToCome
  return <Editor {...props} />
}

function EditorToCome(props: AreaEditorSwitchProps) {
  const content = <NotThereYet what={`The editor of ${props.area}`} />
  return <FramedEditor {...props} tabs={[{ id: 'settings', label: 'Settings', content }]} />
}

function CampaignQuestEditor(props: AreaEditorSwitchProps) {
  const settings = (
    <p>
      Campaign daily work uses the saved in-game preset and the collective Daily quests switch. Standalone Campaign
      automation is unavailable.
    </p>
  )
  return (
    <FramedEditor
      {...props}
      tabs={[
        { id: 'settings', label: 'Settings', content: settings },
        { id: 'team', label: 'Team', content: <NotThereYet what="The Campaign team" /> },
      ]}
    />
  )
}

function DungeonsEditor(props: AreaEditorSwitchProps) {
  const state = okSnapshot(props.client.result)?.state
  const validated = props.client.phase === 'attached' && state && isValidated(state)
  const energy = validated ? (state.Account?.Energy ?? null) : null
  return (
    <FramedEditor
      {...props}
      resourceStrip={<AreaResourceItem iconSrc="./resources/energy.png" label="Energy" value={energy} />}
      tabs={[{ id: 'settings', label: 'Settings', content: <NotThereYet what="The choice of dungeons" /> }]}
    />
  )
}

interface FramedEditorProps extends AreaEditorSwitchProps {
  tabs: EditorTab[]
  resourceStrip?: ReactNode
}

function FramedEditor({ area, client, tabs, resourceStrip, activeTabId, onTabChange, onClose }: FramedEditorProps) {
  return (
    <AreaEditor
      areaId={areaSlug(area)}
      title={area}
      accountName={client.name}
      resourceStrip={resourceStrip}
      tabs={tabs}
      activeTabId={activeTabId}
      onTabChange={onTabChange}
      onClose={onClose}
    />
  )
}
