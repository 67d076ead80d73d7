import './account-settings.css'
import type { Client } from '../feeds/workspace-mirror.ts'
import type { EditorTabProps } from '../navigation/panel-props.ts'
import { AreaEditor } from '../pieces/editor/area-editor.tsx'
import { GearSync } from './gear-sync.tsx'
import { RewardCollection } from './reward-collection.tsx'

/** What is set for one account and belongs to no area. */
export function AccountSettingsEditor({ client, ...tabProps }: EditorTabProps & { client: Client | null }) {
  return (
    <AreaEditor
      areaId="account-settings"
      title="Account Settings"
      ariaLabel="Account Settings"
      accountName={client?.name ?? 'No account selected'}
      accountContextLabel={null}
      keepPanelsMounted={false}
      tabs={[
        { id: 'reward-collection', label: 'Reward collection', content: <RewardCollection client={client} /> },
        { id: 'gear-sync', label: 'Gear sync', content: <GearSync client={client} /> },
      ]}
      {...tabProps}
    />
  )
}
