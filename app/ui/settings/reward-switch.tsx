import './reward-switch.css'
import { Silhouette } from '../pieces/silhouette.tsx'
import { Switch } from '../pieces/switch.tsx'

interface RewardSwitchProps {
  label: string
  /** The accessible name, where it says more than the label */
  name?: string
  /** Neither on nor off was not read. */
  checked: boolean | undefined
  busy?: boolean
  disabled?: boolean
  onChange?: (checked: boolean) => void
}

/** An open chest will be emptied. */
export function RewardSwitch({ label, name, checked, busy, disabled, onChange = () => {} }: RewardSwitchProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch in it is one
    <label className="reward">
      <Silhouette name={checked ? 'open-chest' : 'closed-chest'} lit={checked} />
      <span>{label}</span>
      <Switch aria-label={name} checked={checked} busy={busy} disabled={disabled} onChange={onChange} />
    </label>
  )
}
