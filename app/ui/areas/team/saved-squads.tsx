import { type FormEvent, useState } from 'react'
import type { GearSquad } from '../../../shared/squad-gear.ts'
import { Actions, Button } from '../../pieces/button.tsx'
import { Field } from '../../pieces/field.tsx'
import { EmptyFamilyNote } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { TextField } from '../../pieces/text-field.tsx'
import { squadSourceName } from '../../words/squads.ts'

interface SavedSquadsProps {
  squads: GearSquad[]
  captureLabel: string
  canCapture: boolean
  busy: boolean
  /** Answers whether the gear was captured. */
  onCapture: (name: string) => Promise<boolean>
}

export function SavedSquads({ squads, captureLabel, canCapture, busy, onCapture }: SavedSquadsProps) {
  const [name, setName] = useState('')
  const trimmed = name.trim()

  async function capture(event: FormEvent) {
    event.preventDefault()
    if (canCapture && trimmed && (await onCapture(trimmed))) setName('')
  }

  return (
    <Section title="Saved squads">
      {squads.length === 0 ? (
        <EmptyFamilyNote>No saved squads.</EmptyFamilyNote>
      ) : (
        <ul className="plain-list">
          {squads.map(({ id, name, source, members }) => (
            <li key={id}>
              {name} · {squadSourceName(source)} · {members.length} champions
            </li>
          ))}
        </ul>
      )}
      <form onSubmit={capture}>
        <Field
          label="Snapshot name"
          note={!canCapture && 'No eligible champions are confirmed for this team or tag selection.'}
        >
          <TextField value={name} onChange={setName} />
        </Field>
        <Actions>
          <Button type="submit" busy={busy} disabled={!canCapture || !trimmed}>
            {captureLabel}
          </Button>
        </Actions>
      </form>
    </Section>
  )
}
