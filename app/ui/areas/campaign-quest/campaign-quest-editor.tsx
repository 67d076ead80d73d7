import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { NotThereYet } from '../../pieces/not-there-yet.tsx'
import { FramedEditor } from '../framed-editor.tsx'

export function CampaignQuestEditor(props: EditorPanelProps) {
  const settings = (
    <p>
      Campaign daily work uses the saved in-game preset and the collective Daily quests switch. Standalone Campaign
      automation is unavailable.
    </p>
  )
  return (
    <FramedEditor
      {...props}
      area="Campaign quest"
      tabs={[
        { id: 'settings', label: 'Settings', content: settings },
        { id: 'team', label: 'Team', content: <NotThereYet what="The Campaign team" /> },
      ]}
    />
  )
}
