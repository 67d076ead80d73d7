import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { FramedEditor } from '../framed-editor.tsx'
import { ForgeSettings } from './forge-settings.tsx'

export function ForgeEditor(props: EditorPanelProps) {
  return (
    <FramedEditor
      {...props}
      area="Forge"
      tabs={[{ id: 'settings', label: 'Settings', content: <ForgeSettings client={props.client} /> }]}
    />
  )
}
