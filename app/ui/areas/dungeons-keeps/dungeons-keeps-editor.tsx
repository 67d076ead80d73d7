import { validatedSource } from '../../feeds/account-identity.ts'
import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { AreaResourceItem } from '../../pieces/editor/area-editor.tsx'
import { FramedEditor } from '../framed-editor.tsx'
import { DungeonReplays } from './dungeon-replays.tsx'

export function DungeonsEditor(props: EditorPanelProps) {
  const { client } = props
  const energy = validatedSource(client).open ? (client.stocks?.Energy ?? null) : null
  return (
    <FramedEditor
      {...props}
      area="Dungeons & keeps"
      resourceStrip={<AreaResourceItem iconSrc="./resources/energy.png" label="Energy" value={energy} />}
      tabs={[{ id: 'settings', label: 'Settings', content: <DungeonReplays client={client} energy={energy} /> }]}
    />
  )
}
