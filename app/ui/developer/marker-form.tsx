import { type FormEvent, useId, useState } from 'react'
import { useCommand } from '../feeds/command.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import { Button } from '../pieces/button.tsx'
import { Refusal, StatusLine } from '../pieces/message.tsx'
import { TextField } from '../pieces/text-field.tsx'

interface MarkerFormProps {
  client: Client
  /** A recording runs. */
  active: boolean
}

/** Puts a note of the operator into the recording. */
export function MarkerForm({ client: { pid, name }, active }: MarkerFormProps) {
  const [text, setText] = useState('')
  const [recorded, setRecorded] = useState(false)
  const { busy, refusal, send } = useCommand()
  const marker = text.trim()
  const id = useId()

  async function addMarker(event: FormEvent) {
    event.preventDefault()
    if (!marker || busy || !active) return
    setRecorded(false)
    if (!(await send(() => window.api.addMarker(pid, marker)))) return
    setText('')
    setRecorded(true)
  }

  return (
    <form className="marker-form" onSubmit={addMarker}>
      <label htmlFor={id}>
        Marker for {name} / PID {pid}
      </label>
      <TextField
        id={id}
        value={text}
        placeholder="e.g. started tag arena ladder"
        disabled={!active}
        readOnly={busy}
        onChange={setText}
      />
      <Button type="submit" busy={busy} disabled={!active || !marker}>
        Add marker
      </Button>
      {recorded && <StatusLine state="done">Marker recorded for PID {pid}.</StatusLine>}
      {refusal && <Refusal>marker failed: {refusal}</Refusal>}
    </form>
  )
}
