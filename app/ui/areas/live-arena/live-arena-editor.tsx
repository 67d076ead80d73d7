import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { NotThereYet } from '../../pieces/not-there-yet.tsx'
import { FramedEditor } from '../framed-editor.tsx'

export function LiveArenaEditor(props: EditorPanelProps) {
  const settings = <NotThereYet what="The editor of Live Arena" />
  return <FramedEditor {...props} area="Live Arena" tabs={[{ id: 'settings', label: 'Settings', content: settings }]} />
}
