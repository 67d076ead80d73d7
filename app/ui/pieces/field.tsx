import './field.css'
import { createContext, type ReactNode, use, useId } from 'react'

interface FieldProps {
  label: ReactNode
  /** What the setting does, or why it cannot be changed now. */
  note?: ReactNode
  /** The core’s own sentence when it refused the last change. */
  refusal?: string | null
  children: ReactNode
}

/** One setting: its name, and at the right edge its control, which finds its label and its notes by itself. */
export function Field({ label, note, refusal, children }: FieldProps) {
  const id = useId()
  const describedBy = [note && `${id}-note`, refusal && `${id}-refusal`].filter(Boolean).join(' ') || undefined
  return (
    <div className="field">
      <label htmlFor={id}>{label}</label>
      <FieldContext value={{ id, describedBy }}>{children}</FieldContext>
      {note && (
        <p id={`${id}-note`} className="note">
          {note}
        </p>
      )}
      {refusal && (
        <p id={`${id}-refusal`} className="refusal" role="alert">
          {refusal}
        </p>
      )}
    </div>
  )
}

const FieldContext = createContext<{ id: string; describedBy: string | undefined } | null>(null)

/** The id and the description that a control takes over from the field around it. */
export function useFieldProps(own: { id?: string; 'aria-describedby'?: string }) {
  const field = use(FieldContext)
  return { id: own.id ?? field?.id, 'aria-describedby': own['aria-describedby'] ?? field?.describedBy }
}
