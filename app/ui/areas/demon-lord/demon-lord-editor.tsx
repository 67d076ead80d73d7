import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { NotThereYet } from '../../pieces/not-there-yet.tsx'
import { FramedEditor } from '../framed-editor.tsx'

export function DemonLordEditor(props: EditorPanelProps) {
  const settings = <NotThereYet what="The editor of Demon Lord" />
  return <FramedEditor {...props} area="Demon Lord" tabs={[{ id: 'settings', label: 'Settings', content: settings }]} />
}
