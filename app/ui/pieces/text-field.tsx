import './text-field.css'
import type { ComponentProps } from 'react'
import { useFieldProps } from './field.tsx'

interface TextFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  value: string
  onChange: (value: string) => void
}

export function TextField({ value, onChange, className = '', ...rest }: TextFieldProps) {
  return (
    <input
      type="text"
      {...rest}
      {...useFieldProps(rest)}
      className={`well text-field ${className}`}
      value={value}
      onChange={event => onChange(event.target.value)}
    />
  )
}
