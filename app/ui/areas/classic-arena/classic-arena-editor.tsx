import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { NotThereYet } from '../../pieces/not-there-yet.tsx'
import { FramedEditor } from '../framed-editor.tsx'

export function ClassicArenaEditor(props: EditorPanelProps) {
  const settings = <NotThereYet what="The editor of Classic Arena" />
  return (
    <FramedEditor {...props} area="Classic Arena" tabs={[{ id: 'settings', label: 'Settings', content: settings }]} />
  )
}
