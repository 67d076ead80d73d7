import './workspace-settings.css'
import { PAUSE_PRESETS } from '../feeds/preferences.ts'
import type { EditorTabProps } from '../navigation/panel-props.ts'
import { AreaEditor } from '../pieces/editor/area-editor.tsx'
import { Field } from '../pieces/field.tsx'
import { Select } from '../pieces/select.tsx'
import { GearSelling } from './gear-selling.tsx'
import { UiSettingsPanel, type UiSettingsProps } from './ui-settings.tsx'

/** What is set once for the whole window. */
export function WorkspaceSettingsEditor(props: UiSettingsProps & EditorTabProps) {
  const { preferences, onChange, activeTabId, onTabChange, onClose } = props
  const global = (
    <Field label="Default pause duration">
      <Select
        value={preferences.pausePreset}
        options={PAUSE_PRESETS.map(value => ({
          value,
          label: value === 'until-resumed' ? 'Until Resumed' : `${value} minutes`,
        }))}
        onChange={pausePreset => onChange({ ...preferences, pausePreset })}
      />
    </Field>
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
        { id: 'gear-selling', label: 'Gear Selling', content: <GearSelling /> },
        { id: 'ui', label: 'UI Settings', content: <UiSettingsPanel {...props} /> },
      ]}
    />
  )
}
