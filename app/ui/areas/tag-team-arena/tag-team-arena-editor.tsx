import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { NotThereYet } from '../../pieces/not-there-yet.tsx'
import { FramedEditor } from '../framed-editor.tsx'

export function TagTeamArenaEditor(props: EditorPanelProps) {
  const settings = <NotThereYet what="The editor of Tag Team Arena" />
  return (
    <FramedEditor {...props} area="Tag Team Arena" tabs={[{ id: 'settings', label: 'Settings', content: settings }]} />
  )
}
