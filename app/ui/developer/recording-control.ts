import { useState } from 'react'
import { messageOf } from '../../shared/message-of.ts'
import type { RecordingState } from '../../shared/observation.ts'

export interface RecordingControl {
  /** Null before the first read of the workspace */
  state: RecordingState | null
  busy: boolean
  /** Why the last start or stop was refused */
  error: string | null
  toggle: () => Promise<void>
}

/** Starts and stops the recording of all clients. How it stands is only ever what the core tells. */
export function useRecording(state: RecordingState | null): RecordingControl {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  async function toggle() {
    setBusy(true)
    setError(null)
    await window.api.setRecording(!state?.active).catch(failure => setError(messageOf(failure)))
    setBusy(false)
  }
  return { state, busy, error, toggle }
}
