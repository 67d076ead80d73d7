import './switch.css'
import type { ComponentProps } from 'react'
import { useFieldProps } from './field.tsx'

interface SwitchProps extends Omit<ComponentProps<'input'>, 'type' | 'role' | 'checked' | 'onChange'> {
  /** Neither on nor off was not read. */
  checked: boolean | null | undefined
  onChange: (checked: boolean) => void
  /** Waits for its answer: the knob stands half way, further presses are ignored. */
  busy?: boolean
}

export function Switch({ checked, onChange, busy = false, className = '', ...rest }: SwitchProps) {
  return (
    <input
      {...rest}
      {...useFieldProps(rest)}
      type="checkbox"
      // biome-ignore lint/a11y/useAriaPropsForRole: a native checkbox says itself whether it is checked
      role="switch"
      className={`switch ${className}`}
      checked={checked ?? false}
      data-unread={checked == null || undefined}
      aria-busy={busy || undefined}
      aria-disabled={busy || undefined}
      onChange={event => busy || onChange(event.target.checked)}
    />
  )
}
