import './client-card.css'
import { type MouseEvent, memo } from 'react'
import { accountOf } from '../../shared/snapshot/reading.ts'
import { useAccountProfile } from '../feeds/account-profile-view.ts'
import { useTimed } from '../feeds/window-clock.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import type { LiveryChoice } from '../look/heraldry.ts'
import type { Go } from '../navigation/place.ts'
import { AccountCard } from '../pieces/account-card.tsx'
import { Button } from '../pieces/button.tsx'
import { StateBadge } from '../pieces/state.tsx'
import { describeClientStatus } from '../words/client-status.ts'
import { AccountDetails, AccountPortrait } from './account-details.tsx'
import { clientFault } from './client-fault.ts'
import { AccountStocks } from './stocks.tsx'

interface ClientCardProps {
  client: Client
  demo: boolean
  /** The card of the strip: it chooses nothing. */
  mini: boolean
  selected: boolean
  livery: LiveryChoice | null
  go: Go
}

/** One client: whose it is, how it is read and what its account owns. */
export const ClientCard = memo(function ClientCard(props: ClientCardProps) {
  const { client, demo, mini, selected, livery, go } = props
  const { pid, identity } = client
  const profile = useAccountProfile(client, demo)
  const status = useTimed(now => describeClientStatus(client, now).label)
  const old = useTimed(now => describeClientStatus(client, now).stale)
  const stale = old || !accountOf(client.result)
  const fault = clientFault(client)
  const work = fault === null ? status : 'Game status unavailable'
  const state = fault === null ? 'idle' : 'error'
  const name = profile.displayName
  // With twenty accounts, nobody wants to pass all their controls: those of the chosen one are on the way.
  const tabIndex = mini || selected ? undefined : -1
  const detailsId = `fleet-account-details-${pid}`

  function chooseFromBody(event: MouseEvent) {
    const target = event.target as Element
    if (!target.closest('button, [popover]')) go({ to: 'client', pid })
  }

  return (
    <AccountCard
      role={mini ? 'listitem' : 'presentation'}
      aria-label={mini ? name : undefined}
      state={state}
      livery={livery}
      selected={selected && !mini}
      data-stale={stale || undefined}
      onClick={mini ? undefined : chooseFromBody}
      portrait={
        <>
          <AccountPortrait profile={profile} detailsId={detailsId} tabIndex={tabIndex} />
          <AccountDetails id={detailsId} profile={profile} accountId={identity?.accountId} />
        </>
      }
      name={
        mini ? (
          <span title={name}>{name}</span>
        ) : (
          <button
            type="button"
            role="tab"
            id={`client-tab-${pid}`}
            aria-controls="client-panel"
            aria-describedby={`fleet-state-${pid} fleet-work-${pid}`}
            aria-selected={selected}
            tabIndex={selected ? 0 : -1}
            title={name}
            onClick={() => go({ to: 'client', pid })}
          >
            {name}
          </button>
        )
      }
      badge={
        <StateBadge id={`fleet-state-${pid}`} state={state} title={fault ?? work}>
          {fault === null ? 'Idle' : 'Error'}
        </StateBadge>
      }
      work={
        <span id={`fleet-work-${pid}`} className="cut" title={fault ?? work}>
          {work}
        </span>
      }
      stocks={<AccountStocks stocks={client.stocks} stale={stale} />}
      controls={
        <>
          {!mini && (
            <Button
              tabIndex={tabIndex}
              icon="sheet"
              aria-label={`Daily overview for ${name}`}
              title={`Open daily overview for ${name}`}
              onClick={event => go({ to: 'overview', pid, opener: event.currentTarget })}
            >
              Overview
            </Button>
          )}
          <Button
            tabIndex={tabIndex}
            icon="cog"
            aria-label={`Account Settings for ${name}`}
            title={`Open account settings for ${name}`}
            disabled={!identity}
            onClick={event => go({ to: 'account-settings', pid, opener: event.currentTarget })}
          >
            Settings
          </Button>
        </>
      }
    />
  )
})
