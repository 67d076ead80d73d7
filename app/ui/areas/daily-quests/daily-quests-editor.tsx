import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { NotThereYet } from '../../pieces/not-there-yet.tsx'
import { FramedEditor } from '../framed-editor.tsx'

export function DailyQuestsEditor(props: EditorPanelProps) {
  const settings = <NotThereYet what="The editor of Daily quests" />
  return (
    <FramedEditor {...props} area="Daily quests" tabs={[{ id: 'settings', label: 'Settings', content: settings }]} />
  )
}
