import './fleet-card.css'
import { type MouseEvent, memo } from 'react'
import type { PausePreset } from '../../shared/requests.ts'
import type { AccountProfileView } from '../feeds/account-profile-view.ts'
import type { LiveryChoice } from '../look/heraldry.ts'
import type { Go } from '../navigation/place.ts'
import { AccountCard } from '../pieces/account-card.tsx'
import { useAccountControl } from './account-control.ts'
import { AccountDetails, AccountPortrait } from './account-details.tsx'
import { CardControls } from './card-controls.tsx'
import { CardQuests } from './card-quests.tsx'
import { CardState } from './card-state.tsx'
import type { FleetCardSummary } from './card-summary.ts'
import { BackgroundLine, LastResult, RecentActivity, WorkFacts, WorkLine } from './card-work.tsx'
import { PauseCountdown, PauseRemainingBar } from './pause-countdown.tsx'
import { AccountStocks } from './stocks.tsx'

interface FleetCardProps {
  summary: FleetCardSummary
  profile: AccountProfileView
  demo: boolean
  /** The card of the strip: it chooses nothing. */
  mini: boolean
  /** How many accounts hang in the rail: the fewer, the more each says. */
  count: number
  selected: boolean
  /** How long Pause lasts */
  pausePreset: PausePreset
  livery: LiveryChoice | null
  go: Go
}

/** One account as a banner: whose it is, how it stands, and the operator’s hand on it. */
export const FleetCard = memo(function FleetCard(props: FleetCardProps) {
  const { summary, profile, demo, mini, count, selected, pausePreset, livery, go } = props
  const { pid, pulse, pause } = summary
  const hand = useAccountControl(summary.identity)
  const name = profile.displayName
  // With twenty accounts, nobody wants to pass all their controls: those of the chosen one are on the way.
  const tabIndex = mini || selected ? undefined : -1
  const detailsId = `fleet-account-details-${pid}`
  const isRoomy = count <= 3

  function chooseFromBody(event: MouseEvent) {
    const target = event.target as Element
    if (!target.closest('button, [popover]')) go({ to: 'client', pid })
  }

  return (
    <AccountCard
      role={mini ? 'listitem' : 'presentation'}
      aria-labelledby={mini ? `fleet-name-${pid}` : undefined}
      state={pulse}
      livery={livery}
      selected={selected && !mini}
      data-stale={summary.stale || undefined}
      onClick={mini ? undefined : chooseFromBody}
      portrait={
        <>
          <AccountPortrait profile={profile} detailsId={detailsId} tabIndex={tabIndex} />
          <AccountDetails id={detailsId} profile={profile} summary={summary} demo={demo} hand={hand} />
        </>
      }
      name={<CardName pid={pid} name={name} mini={mini} selected={selected} go={go} />}
      badge={<CardState summary={summary} name={name} tabIndex={tabIndex} />}
      countdown={pause?.until && <PauseCountdown until={pause.until} />}
      work={mini ? <WorkFacts summary={summary} /> : <WorkLine summary={summary} inline={!isRoomy} />}
      measures={<CardQuests summary={summary} tabIndex={tabIndex} />}
      stocksId={`fleet-resources-${pid}`}
      stocks={<AccountStocks stocks={summary.stocks} stale={summary.stale} />}
      recent={!mini && count === 1 && <RecentActivity entries={summary.recentActivity} name={name} />}
      controls={
        <CardControls
          summary={summary}
          name={name}
          hand={hand}
          pausePreset={pausePreset}
          mini={mini}
          tabIndex={tabIndex}
          go={go}
        />
      }
      refusal={hand.error}
    >
      {pause?.until && pause.duration > 0 && <PauseRemainingBar until={pause.until} duration={pause.duration} />}
      {(mini || isRoomy) && (
        <div className="card-news">
          <LastResult summary={summary} mini={mini} tabIndex={tabIndex} />
          {!mini && <BackgroundLine summary={summary} />}
        </div>
      )}
    </AccountCard>
  )
})

interface CardNameProps {
  pid: number
  name: string
  mini: boolean
  selected: boolean
  go: Go
}

/** The name chooses the account, but for the strip, which has nothing to choose. */
function CardName({ pid, name, mini, selected, go }: CardNameProps) {
  const text = (
    <span id={`fleet-name-${pid}`} title={name}>
      {name}
    </span>
  )
  if (mini) return text
  return (
    <button
      type="button"
      role="tab"
      id={`client-tab-${pid}`}
      aria-controls="client-panel"
      aria-describedby={`fleet-state-${pid} fleet-work-${pid} fleet-resources-${pid}`}
      aria-selected={selected}
      tabIndex={selected ? 0 : -1}
      onClick={() => go({ to: 'client', pid })}
    >
      {text}
    </button>
  )
}
