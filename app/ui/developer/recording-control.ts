import type { RecordingState } from '../../shared/observation.ts'
import { useCommand } from '../feeds/command.ts'

export interface RecordingControl {
  /** Null before the first read of the workspace */
  state: RecordingState | null
  busy: boolean
  /** Why the last start or stop was refused */
  error: string | null
  toggle: () => void
}

/** Starts and stops the recording of all clients. How it stands is only ever what the core tells. */
export function useRecording(state: RecordingState | null): RecordingControl {
  const { busy, refusal, send } = useCommand()
  return { state, busy, error: refusal, toggle: () => send(() => window.api.setRecording(!state?.active)) }
}
