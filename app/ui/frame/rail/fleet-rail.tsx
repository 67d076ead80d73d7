import { type KeyboardEvent, useCallback } from 'react'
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
  const pids = (workspace?.clients ?? []).map(({ pid }) => pid).join(' ')
  const onKeyDown = useCallback(
    (event: KeyboardEvent) => chooseByKey(event, pids.split(' ').map(Number), go),
    [pids, go],
  )
  if (!pids) return mini && <Note>{workspace ? 'No Raid clients detected' : 'Waiting for clients…'}</Note>
  return (
    <>
      {!mini && (
        // The tabs stand inside of the cards, between other controls.
        <div
          role="tablist"
          aria-label="Raid clients"
          aria-orientation="vertical"
          aria-owns={pids.replaceAll(/\d+/g, 'client-tab-$&')}
        />
      )}
      <AccountCards role={mini ? 'list' : undefined} aria-label={mini ? 'Raid clients' : undefined}>
        {workspace?.clients.map(client => (
          <ErrorBoundary key={`${client.sessionId}:${client.pid}`} what={client.name}>
            <ClientCard
              client={client}
              demo={workspace.mode === 'demo'}
              mini={mini}
              selected={client.pid === selectedPid}
              livery={accountHeraldryOf(preferences, client.identity?.accountId ?? null)}
              go={go}
              onKeyDown={onKeyDown}
            />
          </ErrorBoundary>
        ))}
      </AccountCards>
    </>
  )
}

/** The arrow keys, Home and End choose another client and take the focus along. */
function chooseByKey(event: KeyboardEvent, pids: number[], go: Go): void {
  const index = pids.findIndex(pid => event.currentTarget.id === `client-tab-${pid}`)
  const targets: Record<string, number> = { ArrowDown: index + 1, ArrowUp: index - 1, Home: 0, End: -1 }
  const target = targets[event.key]
  if (target === undefined) return
  event.preventDefault()
  const pid = pids.at(target % pids.length)
  if (pid === undefined) return
  go({ to: 'client', pid })
  document.getElementById(`client-tab-${pid}`)?.focus()
}
