import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { NotThereYet } from '../../pieces/not-there-yet.tsx'
import { FramedEditor } from '../framed-editor.tsx'

export function GrimForestEditor(props: EditorPanelProps) {
  const settings = <NotThereYet what="The editor of Grim Forest" />
  return (
    <FramedEditor {...props} area="Grim Forest" tabs={[{ id: 'settings', label: 'Settings', content: settings }]} />
  )
}
