import type { ComponentType } from 'react'
import type { RunOrderArea } from '../../../shared/run-order.ts'
import { areaSlug } from '../../pieces/banner/banner-art.ts'
import { AreaEditor, AreaResourceItem } from '../../pieces/editor/area-editor.tsx'
import type { EditorTab } from '../../pieces/tabs.tsx'
import { okSnapshot } from '../../words/client-status.ts'
import { NotThereYet } from '../not-there-yet.tsx'
import type { AreaEditorProps } from './area-editor-host.tsx'

/** Areas whose editor is more than a frame around one form. Large ones are lazy units. */
const EDITORS: Partial<Record<RunOrderArea, ComponentType<AreaEditorProps>>> = {
  'Campaign quest': CampaignQuestEditor,
  'Dungeons & keeps': DungeonsEditor,
}

export function AreaEditorSwitch(props: AreaEditorProps) {
  const Editor = EDITORS[props.area] ?? EditorToCome
  return <Editor {...props} />
}

function EditorToCome(props: AreaEditorProps) {
  const content = <NotThereYet what={`The editor of ${props.area}`} />
  return <FramedEditor {...props} tabs={[{ id: 'settings', label: 'Settings', content }]} />
}

function CampaignQuestEditor(props: AreaEditorProps) {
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

function DungeonsEditor(props: AreaEditorProps) {
  const state = okSnapshot(props.client.result)?.state
  const validated = props.client.phase === 'attached' && state?.Status === 'candidate-state-validated'
  const energy = validated ? (state.Account?.Energy ?? null) : null
  return (
    <FramedEditor
      {...props}
      resourceStrip={<AreaResourceItem iconSrc="./resources/energy.png" label="Energy" value={energy} />}
      tabs={[{ id: 'settings', label: 'Settings', content: <NotThereYet what="The choice of dungeons" /> }]}
    />
  )
}

interface FramedEditorProps extends AreaEditorProps {
  tabs: EditorTab[]
  resourceStrip?: React.ReactNode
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
