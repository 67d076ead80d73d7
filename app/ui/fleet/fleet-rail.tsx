import { accountHeraldryOf, type UiPreferences } from '../feeds/preferences.ts'
import type { Workspace } from '../feeds/workspace-mirror.ts'
import type { Go } from '../navigation/place.ts'
import { AccountCards } from '../pieces/account-card.tsx'
import { ErrorBoundary } from '../pieces/error-boundary.tsx'
import { Note } from '../pieces/message.tsx'
import { chooseTabByKey } from '../pieces/tabs.tsx'
import { ClientCard } from './client-card.tsx'

interface FleetRailProps {
  workspace: Workspace | null
  selectedPid: number | null
  preferences: UiPreferences
  mini: boolean
  go: Go
}

/** One card for each client, in the order in which they were found. */
export function FleetRail({ workspace, selectedPid, preferences, mini, go }: FleetRailProps) {
  const clients = workspace?.clients ?? []
  if (clients.length === 0)
    return mini && <Note>{workspace ? 'No Raid clients detected' : 'Waiting for clients…'}</Note>
  return (
    <>
      {!mini && (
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
          <ErrorBoundary key={`${client.sessionId}:${client.pid}`} what={client.name}>
            <ClientCard
              client={client}
              demo={workspace?.mode === 'demo'}
              mini={mini}
              selected={client.pid === selectedPid}
              livery={accountHeraldryOf(preferences, client.identity?.accountId ?? null)}
              go={go}
            />
          </ErrorBoundary>
        ))}
      </AccountCards>
    </>
  )
}
