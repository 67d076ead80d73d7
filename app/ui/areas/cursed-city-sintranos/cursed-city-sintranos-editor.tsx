import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { NotThereYet } from '../../pieces/not-there-yet.tsx'
import { FramedEditor } from '../framed-editor.tsx'

export function CursedCityEditor(props: EditorPanelProps) {
  const settings = <NotThereYet what="The editor of Cursed City (Sintranos)" />
  return (
    <FramedEditor
      {...props}
      area="Cursed City (Sintranos)"
      tabs={[{ id: 'settings', label: 'Settings', content: settings }]}
    />
  )
}
