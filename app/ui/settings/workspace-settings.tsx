import './workspace-settings.css'
import { PAUSE_PRESETS } from '../feeds/preferences.ts'
import type { EditorTabProps } from '../navigation/panel-props.ts'
import { AreaEditor } from '../pieces/editor/area-editor.tsx'
import { Field } from '../pieces/field.tsx'
import { Fold } from '../pieces/section.tsx'
import { Select } from '../pieces/select.tsx'
import { BurningTime, ClientAutoStart } from './auto-start.tsx'
import { GearSelling } from './gear-selling.tsx'
import { SoftwareUpdates } from './software-updates.tsx'
import { UiSettingsPanel, type UiSettingsProps } from './ui-settings.tsx'

const PAUSE_OPTIONS = PAUSE_PRESETS.map(value => ({
  value,
  label: value === 'until-resumed' ? 'Until Resumed' : `${value} minutes`,
}))

/** What is set once for the whole window. */
export function WorkspaceSettingsEditor(props: UiSettingsProps & EditorTabProps) {
  const { preferences, onChange, activeTabId, onTabChange, onClose } = props
  const { pausePreset } = preferences
  const global = (
    <>
      <ClientAutoStart />
      <Field label="Default pause duration">
        <Select
          value={pausePreset}
          options={PAUSE_OPTIONS}
          onChange={pausePreset => onChange({ ...preferences, pausePreset })}
        />
      </Field>
      {pausePreset !== 'until-resumed' && <BurningTime minutes={pausePreset} />}
      <SoftwareUpdates />
      <Fold title="Timing & holds">
        <p>
          Planned scheduling controls include optional holds for one or all areas, including overnight ranges. This
          section will show fixed reset times and observed Live Arena windows.
        </p>
      </Fold>
      <Fold title="Account permissions">
        <p>Planned controls for purchases and inbox claims.</p>
      </Fold>
    </>
  )
  return (
    <AreaEditor
      areaId="workspace-settings"
      title="Settings"
      ariaLabel="Workspace settings"
      keepPanelsMounted="lazy"
      activeTabId={activeTabId}
      onTabChange={onTabChange}
      onClose={onClose}
      tabs={[
        { id: 'global', label: 'Global Settings', content: global },
        { id: 'gear-selling', label: 'Gear Selling', content: <GearSelling selectedAccount={props.selectedAccount} /> },
        { id: 'ui', label: 'UI Settings', content: <UiSettingsPanel {...props} /> },
      ]}
    />
  )
}
