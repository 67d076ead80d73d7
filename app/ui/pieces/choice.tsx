import './choice.css'
import { type ComponentProps, type ReactNode, useId } from 'react'
import type { Option } from './select.tsx'

interface CheckboxProps extends Omit<ComponentProps<'input'>, 'type' | 'checked' | 'onChange'> {
  label: ReactNode
  note?: ReactNode
  checked: boolean
  onChange: (checked: boolean) => void
}

export function Checkbox({ label, note, checked, onChange, ...rest }: CheckboxProps) {
  const noteId = useId()
  return (
    <label className="check">
      <input
        aria-describedby={note ? noteId : undefined}
        {...rest}
        type="checkbox"
        checked={checked}
        onChange={event => onChange(event.target.checked)}
      />
      {label}
      {note && (
        <span id={noteId} className="note">
          {note}
        </span>
      )}
    </label>
  )
}

/** Checkboxes or other controls under one name. */
export function Group({ label, className = '', children, ...rest }: ComponentProps<'fieldset'> & { label: ReactNode }) {
  return (
    <fieldset {...rest} className={`group ${className}`}>
      <legend>{label}</legend>
      {children}
    </fieldset>
  )
}

interface ChoiceProps<Value> {
  label: string
  value: Value
  options: (Option<Value> & { note?: ReactNode })[]
  onChange: (value: Value) => void
  disabled?: boolean
}

/** One of a few, each with room for a note. */
export function RadioGroup<Value extends string | number>(props: ChoiceProps<Value>) {
  const { label, value, options, onChange, disabled } = props
  const name = useId()
  return (
    <Group label={label} role="radiogroup" disabled={disabled}>
      {options.map(option => (
        <label key={option.value} className="check">
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            disabled={option.disabled}
            onChange={() => onChange(option.value)}
          />
          {option.label}
          {option.note && <span className="note">{option.note}</span>}
        </label>
      ))}
    </Group>
  )
}

/** One of a few short words, side by side: what a view shows, or the scope of what is edited. */
export function Segmented<Value extends string | number>(props: ChoiceProps<Value>) {
  const { label, value, options, onChange, disabled } = props
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset draws no row of buttons
    <div className="segmented" role="group" aria-label={label}>
      {options.map(option => (
        <button
          key={option.value}
          type="button"
          aria-pressed={option.value === value}
          disabled={disabled || option.disabled}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}
