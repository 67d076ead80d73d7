import type { ReactNode } from 'react'
import { Field } from '../pieces/field.tsx'
import { Switch } from '../pieces/switch.tsx'

export interface SwitchRow<Name extends string> {
  member: Name
  label: string
  /** The accessible name, where it says more than the label */
  name?: string
  note?: ReactNode
}

interface SettingSwitchesProps<Name extends string> {
  rows: SwitchRow<Name>[]
  /** Null until it was read */
  policy: Record<Name, boolean> | null
  edit: (patch: Partial<Record<Name, boolean>>) => void
}

/** Members of a policy that are on or off */
export function SettingSwitches<Name extends string>({ rows, policy, edit }: SettingSwitchesProps<Name>) {
  return rows.map(({ member, label, name, note }) => (
    <Field key={member} label={label} note={note}>
      <Switch
        aria-label={name}
        checked={policy?.[member]}
        disabled={!policy}
        onChange={on => edit({ [member]: on } as Partial<Record<Name, boolean>>)}
      />
    </Field>
  ))
}
