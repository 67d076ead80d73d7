import { useCallback, useState } from 'react'
import type { ActionRun } from '../../shared/action-runs.ts'
import type { ActionRuns } from '../feeds/journal-mirror.ts'
import { keepEqual } from '../feeds/keep-equal.ts'
import { accountHeraldryOf, type UiPreferences } from '../feeds/preferences.ts'
import type { Client, Workspace } from '../feeds/workspace-mirror.ts'
import type { Go } from '../navigation/place.ts'
import { AccountCards } from '../pieces/account-card.tsx'
import { ErrorBoundary } from '../pieces/error-boundary.tsx'
import { Note } from '../pieces/message.tsx'
import { chooseTabByKey } from '../pieces/tabs.tsx'
import type { Pulse } from './card-status.ts'
import { ClientCard } from './client-card.tsx'
import { FleetPulse } from './fleet-pulse.tsx'

interface FleetRailProps {
  workspace: Workspace | null
  journal: ActionRuns
  selectedPid: number | null
  preferences: UiPreferences
  mini: boolean
  go: Go
}

/** One card for each client, in the order in which they were found. */
export function FleetRail({ workspace, journal, selectedPid, preferences, mini, go }: FleetRailProps) {
  const clients = workspace?.clients ?? []
  const [pulses, setPulses] = useState<Record<string, Pulse>>({})
  const onPulse = useCallback(
    (client: Client, pulse: Pulse) => setPulses(known => keepEqual(known, { ...known, [cardKey(client)]: pulse })),
    [],
  )
  if (clients.length === 0 && mini)
    return <Note>{workspace ? 'No Raid clients detected' : 'Waiting for clients…'}</Note>
  return (
    <>
      {!mini && <FleetPulse pulses={clients.flatMap(client => pulses[cardKey(client)] ?? [])} />}
      {!mini && clients.length > 0 && (
        // The tabs stand inside of the cards, between other controls.
        <div
          role="tablist"
          aria-label="Raid clients"
          aria-orientation="vertical"
          aria-owns={clients.map(({ pid }) => `client-tab-${pid}`).join(' ')}
        />
      )}
      <AccountCards
        role={mini ? 'list' : undefined}
        aria-label={mini ? 'Raid clients' : undefined}
        onKeyDown={event => chooseTabByKey(event, 'ArrowDown', 'ArrowUp')}
      >
        {clients.map(client => (
          <ErrorBoundary key={cardKey(client)} what={client.name}>
            <ClientCard
              client={client}
              runs={journal.byAccount[client.identity?.accountId ?? 0] ?? NO_RUNS}
              count={clients.length}
              onPulse={onPulse}
              demo={workspace?.mode === 'demo'}
              mini={mini}
              selected={client.pid === selectedPid}
              pausePreset={preferences.pausePreset}
              livery={accountHeraldryOf(preferences, client.identity?.accountId ?? null)}
              go={go}
            />
          </ErrorBoundary>
        ))}
      </AccountCards>
    </>
  )
}

/** A client that was found again after a restart of its game has a card of its own. */
function cardKey({ sessionId, pid }: Client): string {
  return `${sessionId}:${pid}`
}

const NO_RUNS: ActionRun[] = []
