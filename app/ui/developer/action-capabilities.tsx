import type { ActionGate } from '../../shared/snapshot/snapshot.ts'
import { AlertBanner, EmptyFamilyNote, Note, Refusal } from '../pieces/message.tsx'
import { Section } from '../pieces/section.tsx'
import { StateLabel } from '../pieces/state.tsx'

/** What the engine says that it can do to the game. Null before any read. */
export function ActionCapabilities({ gate }: { gate: ActionGate | null }) {
  return (
    <Section title="Action capabilities">
      {gate ? (
        <>
          <Note>
            The helper's own action-capability report for this client. The daily routine issues actions; this card only
            displays the report.
          </Note>
          <GateReport gate={gate} />
        </>
      ) : (
        <EmptyFamilyNote>no report — this client has no contract-validated snapshot yet</EmptyFamilyNote>
      )}
    </Section>
  )
}

function GateReport({ gate }: { gate: ActionGate }) {
  const { status, code, message, flaps, capabilities } = gate
  if (status === 'unavailable')
    return (
      <Refusal>
        {code}: {message}
      </Refusal>
    )
  return (
    <>
      {flaps.map(flap => (
        <AlertBanner key={flap.capability} tone="error">
          {flap.code}: {flap.message}
        </AlertBanner>
      ))}
      {capabilities.length === 0 && (
        <EmptyFamilyNote>
          no action capabilities registered on this helper build (an empty registry is a valid report)
        </EmptyFamilyNote>
      )}
      <ul className="readers">
        {capabilities.map(({ capability, enabled, cause }) => (
          <li key={capability}>
            <StateLabel state={enabled ? 'done' : 'failed'} className="mono">
              {capability}
            </StateLabel>
            <span>{enabled ? 'enabled' : `disabled — ${cause?.code}: ${cause?.message}`}</span>
          </li>
        ))}
      </ul>
    </>
  )
}
