import './range-field.css'
import type { ComponentProps } from 'react'
import { useFieldProps } from './field.tsx'

interface RangeFieldProps extends Omit<ComponentProps<'input'>, 'type' | 'value' | 'onChange'> {
  value: number
  min: number
  max: number
  /** Written after the number */
  unit?: string
  onChange: (value: number) => void
}

/** A number that is found by eye. */
export function RangeField({ value, min, max, unit = '', onChange, className = '', ...rest }: RangeFieldProps) {
  return (
    <span className={`range-field ${className}`}>
      <input
        {...rest}
        {...useFieldProps(rest)}
        type="range"
        min={min}
        max={max}
        value={value}
        onChange={event => onChange(event.target.valueAsNumber)}
      />
      <output>
        {value}
        {unit}
      </output>
    </span>
  )
}
