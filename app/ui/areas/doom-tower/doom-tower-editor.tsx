import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { NotThereYet } from '../../pieces/not-there-yet.tsx'
import { FramedEditor } from '../framed-editor.tsx'

export function DoomTowerEditor(props: EditorPanelProps) {
  const settings = <NotThereYet what="The editor of Doom Tower" />
  return <FramedEditor {...props} area="Doom Tower" tabs={[{ id: 'settings', label: 'Settings', content: settings }]} />
}
