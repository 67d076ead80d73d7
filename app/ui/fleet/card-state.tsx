import { Popover } from '../pieces/popover.tsx'
import { StateBadge } from '../pieces/state.tsx'
import type { FleetCardSummary } from './card-summary.ts'

interface CardStateProps {
  summary: FleetCardSummary
  name: string
  tabIndex: number | undefined
}

/** The state of the account in one word. Behind it stand what is held, what is awaited, and what clears each. */
export function CardState({ summary, name, tabIndex }: CardStateProps) {
  const { pid, pulse, badgeLabel, currentWork, errorDetail, pause, waits, holds } = summary
  const settling = pause?.settling ? 'Paused. Wait for the current action to settle.' : null
  const detail = errorDetail ?? settling ?? currentWork
  const held = holds.map(hold => `${hold.label}: ${hold.detail} ${hold.clearsWhen}`)
  const id = `fleet-status-${pid}`
  return (
    <>
      <StateBadge
        id={`fleet-state-${pid}`}
        state={pulse}
        popoverTarget={id}
        tabIndex={tabIndex}
        aria-label={`${badgeLabel}. Status details for ${name}`}
        title={[detail, ...held].join('\n')}
      >
        {badgeLabel}
      </StateBadge>
      <Popover id={id} label={`Status of ${name}`}>
        <b>{badgeLabel}</b>
        {!waits.includes(detail) && <p>{detail}</p>}
        {waits.length > 0 && (
          <ul>
            {waits.map(wait => (
              <li key={wait}>{wait}</li>
            ))}
          </ul>
        )}
        {holds.length > 0 && (
          <ul>
            {holds.map(hold => (
              <li key={`${hold.label} ${hold.detail}`}>
                <b>{hold.label}</b>
                {hold.detail} {hold.clearsWhen}
              </li>
            ))}
          </ul>
        )}
      </Popover>
    </>
  )
}
