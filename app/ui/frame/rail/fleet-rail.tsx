import type { KeyboardEvent } from 'react'
import { accountHeraldryOf, type UiPreferences } from '../../feeds/preferences.ts'
import type { Workspace } from '../../feeds/workspace-mirror.ts'
import { AccountCards } from '../../pieces/account-card.tsx'
import { ErrorBoundary } from '../../pieces/error-boundary.tsx'
import { Note } from '../../pieces/message.tsx'
import type { Go } from '../place.ts'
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
        onKeyDown={chooseByKey}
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

/** On a card’s tab the arrow keys, Home and End choose another client and take the focus along. */
function chooseByKey(event: KeyboardEvent<HTMLElement>): void {
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')]
  const index = tabs.indexOf(event.target as HTMLElement)
  const targets: Record<string, number> = { ArrowDown: index + 1, ArrowUp: index - 1, Home: 0, End: -1 }
  const target = targets[event.key]
  if (index < 0 || target === undefined) return
  event.preventDefault()
  const tab = tabs.at(target % tabs.length)
  tab?.click()
  tab?.focus()
}
