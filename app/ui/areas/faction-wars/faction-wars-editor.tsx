import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { NotThereYet } from '../../pieces/not-there-yet.tsx'
import { FramedEditor } from '../framed-editor.tsx'

export function FactionWarsEditor(props: EditorPanelProps) {
  const settings = <NotThereYet what="The editor of Faction Wars" />
  return (
    <FramedEditor {...props} area="Faction Wars" tabs={[{ id: 'settings', label: 'Settings', content: settings }]} />
  )
}
