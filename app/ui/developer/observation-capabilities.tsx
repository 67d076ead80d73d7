import type { ReadCapability, ReadCapabilityStatus } from '../../shared/snapshot/snapshot.ts'
import { Note } from '../pieces/message.tsx'
import { Fold } from '../pieces/section.tsx'
import { type State, StateLabel } from '../pieces/state.tsx'
import { CAPABILITY_STATUS_LABELS } from '../words/client-status.ts'

const STATES: Record<ReadCapabilityStatus, State> = {
  available: 'done',
  inactive: 'idle',
  unsupported: 'off',
  error: 'failed',
}

/** What the engine could read of the game this time, and why not the rest. Null before any read. */
export function ObservationCapabilities({ capabilities }: { capabilities: ReadCapability[] | null }) {
  return (
    <Fold title="Observation capabilities" aria-label="Observation capability status" open>
      {capabilities === null ? (
        <Note>no report — this client has no contract-validated snapshot yet</Note>
      ) : (
        <>
          <Note>
            <code className="mono">available</code> means this sample validated the declared fields for that reader —
            not full game coverage, and not a promise about any other screen. <code className="mono">unsupported</code>{' '}
            means no semantic reader for it is mapped on this build, even if that screen was detected.
          </Note>
          <ul className="readers">
            {capabilities.map(({ Id, Status, Code, Message }) => (
              <li key={Id}>
                <StateLabel state={STATES[Status]} className="mono">
                  {Id}
                </StateLabel>
                <span>
                  {CAPABILITY_STATUS_LABELS[Status]}
                  {Status !== 'available' && (
                    <small>
                      {Code}: {Message}
                    </small>
                  )}
                </span>
              </li>
            ))}
          </ul>
        </>
      )}
    </Fold>
  )
}
