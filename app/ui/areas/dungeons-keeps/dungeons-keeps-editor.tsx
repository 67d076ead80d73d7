import { isValidated, okSnapshot } from '../../../shared/snapshot/reading.ts'
import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { AreaResourceItem } from '../../pieces/editor/area-editor.tsx'
import { NotThereYet } from '../../pieces/not-there-yet.tsx'
import { FramedEditor } from '../framed-editor.tsx'

export function DungeonsEditor(props: EditorPanelProps) {
  const { phase, result } = props.client
  const state = okSnapshot(result)?.state
  const energy = phase === 'attached' && state && isValidated(state) ? state.Account?.Energy : null
  const settings = <NotThereYet what="The choice of dungeons" />
  return (
    <FramedEditor
      {...props}
      area="Dungeons & keeps"
      resourceStrip={<AreaResourceItem iconSrc="./resources/energy.png" label="Energy" value={energy ?? null} />}
      tabs={[{ id: 'settings', label: 'Settings', content: settings }]}
    />
  )
}
