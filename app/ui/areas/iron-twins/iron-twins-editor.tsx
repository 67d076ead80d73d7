import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { NotThereYet } from '../../pieces/not-there-yet.tsx'
import { FramedEditor } from '../framed-editor.tsx'

export function IronTwinsEditor(props: EditorPanelProps) {
  const settings = <NotThereYet what="The editor of Iron Twins" />
  return <FramedEditor {...props} area="Iron Twins" tabs={[{ id: 'settings', label: 'Settings', content: settings }]} />
}
