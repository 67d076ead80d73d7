import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { FramedEditor } from '../framed-editor.tsx'
import { CryptStages } from './crypt-stages.tsx'
import { CryptTeams } from './crypt-teams.tsx'

export function FactionWarsEditor(props: EditorPanelProps) {
  const { client } = props
  return (
    <FramedEditor
      {...props}
      area="Faction Wars"
      tabs={[
        { id: 'settings', label: 'Settings', content: <CryptStages client={client} /> },
        { id: 'team', label: 'Team', content: <CryptTeams client={client} /> },
      ]}
    />
  )
}
