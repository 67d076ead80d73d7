import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { useTimed } from '../feeds/window-clock.ts'
import type { Client, Stocks } from '../feeds/workspace-mirror.ts'
import { Icon } from '../look/icon.tsx'
import type { IconName } from '../look/icons.ts'
import { LinkButton } from '../pieces/button.tsx'
import { Entry } from '../pieces/entry.tsx'
import { Track } from '../pieces/measure.tsx'
import { Note } from '../pieces/message.tsx'
import { Section } from '../pieces/section.tsx'
import { StateLabel } from '../pieces/state.tsx'
import { describeClientStatus } from '../words/client-status.ts'
import { formatCount, formatMillions } from '../words/figures.ts'
import { keyStocks, openFactionWarsKeyIds, type UsedToday } from './key-stocks.ts'

const BALANCES: { name: string; member: keyof Stocks; icon: IconName }[] = [
  { name: 'Energy', member: 'Energy', icon: 'energy' },
  { name: 'Silver', member: 'Silver', icon: 'silver' },
  { name: 'Gems', member: 'Gems', icon: 'gem' },
]

interface OverviewResourcesProps {
  client: Client
  snapshot: SnapshotEnvelope | null
  usedToday: UsedToday
  now: number
  onOpenHistory?: () => void
}

export function OverviewResources({ client, snapshot, usedToday, now, onOpenHistory }: OverviewResourcesProps) {
  const aside = (
    <span className="resources-aside">
      <ConnectionTrouble client={client} />
      {onOpenHistory && <LinkButton onClick={onOpenHistory}>Resource history</LinkButton>}
    </span>
  )
  const balances = <Balances stocks={client.stocks} />
  return (
    <Section id="overview-resources" title="Resources" aside={aside} summary={balances} foldable>
      <ul aria-label="Available keys and attempts">
        {keyStocks(snapshot, usedToday, now).map(({ id, label, icon, available, used, title, usedTitle }) => {
          const all = available === null || used === null ? 0 : available + used
          return (
            <Entry
              key={id}
              icon={icon}
              name={label}
              title={title}
              value={available === null ? null : formatCount(available)}
            >
              {all > 0 ? <Track value={used} max={all} /> : <i />}
              <small title={usedTitle}>{used !== null && `${formatCount(used)} used`}</small>
            </Entry>
          )
        })}
      </ul>
      {openFactionWarsKeyIds(snapshot?.state.Account?.FactionWars, now) === null && (
        <Note>Faction Wars schedule not read.</Note>
      )}
    </Section>
  )
}

/** Why the figures may be old. It stands in the heading, so that it moves none of them. */
function ConnectionTrouble({ client }: { client: Client }) {
  const tone = useTimed(now => describeClientStatus(client, now).tone)
  const label = useTimed(now => describeClientStatus(client, now).label)
  return tone !== 'ok' && <StateLabel state={tone === 'error' ? 'error' : 'waiting'}>{label}</StateLabel>
}

function Balances({ stocks }: { stocks: Stocks | null }) {
  return (
    <ul className="balances">
      {BALANCES.map(({ name, member, icon }) => {
        const amount = stocks?.[member] ?? null
        const isLarge = member === 'Silver' && amount !== null && amount >= 1_000_000
        return (
          <li key={name} title={amount === null ? `${name} not read` : `${name}: ${formatCount(amount)}`}>
            <Icon name={icon} />
            <b>{isLarge ? formatMillions(amount) : formatCount(amount)}</b> {name}
          </li>
        )
      })}
    </ul>
  )
}
