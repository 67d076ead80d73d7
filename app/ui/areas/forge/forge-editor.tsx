import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { NotThereYet } from '../../pieces/not-there-yet.tsx'
import { FramedEditor } from '../framed-editor.tsx'

export function ForgeEditor(props: EditorPanelProps) {
  const settings = <NotThereYet what="The editor of Forge" />
  return <FramedEditor {...props} area="Forge" tabs={[{ id: 'settings', label: 'Settings', content: settings }]} />
}
