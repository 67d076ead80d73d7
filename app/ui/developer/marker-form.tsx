import { type FormEvent, useId, useState } from 'react'
import { messageOf } from '../../shared/message-of.ts'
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
  const [busy, setBusy] = useState(false)
  const [told, setTold] = useState<{ saved: string } | { error: string } | null>(null)
  const marker = text.trim()
  const id = useId()

  async function addMarker(event: FormEvent) {
    event.preventDefault()
    if (!marker || busy || !active) return
    setBusy(true)
    setTold(null)
    try {
      await window.api.addMarker(pid, marker)
      setText('')
      setTold({ saved: `Marker recorded for PID ${pid}.` })
    } catch (failure) {
      setTold({ error: `marker failed: ${messageOf(failure)}` })
    }
    setBusy(false)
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
      {told && 'saved' in told && <StatusLine state="done">{told.saved}</StatusLine>}
      {told && 'error' in told && <Refusal>{told.error}</Refusal>}
    </form>
  )
}
