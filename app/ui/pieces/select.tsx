import './select.css'
import type { ComponentProps } from 'react'
import { useFieldProps } from './field.tsx'
import { headOf } from './portrait.tsx'

export interface Option<Value> {
  value: Value
  label: string
  disabled?: boolean
  /** Whose portrait stands beside the label */
  champion?: { typeId: number; grade: number | null }
}

interface SelectProps<Value> extends Omit<ComponentProps<'select'>, 'value' | 'onChange' | 'children'> {
  value: Value
  options: (Option<Value> | { label: string; options: Option<Value>[] })[]
  onChange: (value: Value) => void
}

/** One of several values, which keep their type: the answer is the option’s own value, not its text. */
export function Select<Value extends string | number | null>(props: SelectProps<Value>) {
  const { value, options, onChange, className = '', ...rest } = props
  const flat = options.flatMap(option => ('options' in option ? option.options : option))
  return (
    <select
      {...rest}
      {...useFieldProps(rest)}
      className={`well select ${className}`}
      value={String(value)}
      onChange={event => {
        const chosen = flat[event.target.selectedIndex]
        if (chosen) onChange(chosen.value)
      }}
    >
      <button type="button" tabIndex={-1}>
        <span className="cut">{flat.find(option => option.value === value)?.label}</span>
      </button>
      {options.map(option =>
        'options' in option ? (
          <optgroup key={option.label} label={option.label}>
            {option.options.map(optionElement)}
          </optgroup>
        ) : (
          optionElement(option)
        ),
      )}
    </select>
  )
}

function optionElement({ value, label, disabled, champion }: Option<string | number | null>) {
  return (
    <option
      key={String(value)}
      value={String(value)}
      disabled={disabled}
      data-head={champion && headOf(champion.typeId)}
      data-grade={champion?.grade}
    >
      {label}
    </option>
  )
}
