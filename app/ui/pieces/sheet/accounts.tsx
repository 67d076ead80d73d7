import type { LiveryKey } from '../../look/heraldry.ts'
import { AccountCard, AccountCards, CardMeasure, CardStock } from '../account-card.tsx'
import { Button, IconButton } from '../button.tsx'
import { CountdownBar } from '../measure.tsx'
import { type State, StateBadge } from '../state.tsx'

interface Account {
  name: string
  state: State
  badge: string
  work: string
  livery?: LiveryKey
  also?: string
  countdown?: string
  refusal?: string
}

const ACCOUNTS: Account[] = [
  {
    name: 'Aster',
    state: 'running',
    badge: 'Running',
    work: 'Classic Arena farming',
    also: 'BG: Iron Twins',
    livery: 'high-elves',
  },
  {
    name: 'Rowan',
    state: 'paused',
    badge: 'Paused',
    work: 'Account paused',
    countdown: '12:48',
    livery: 'sylvan-watchers',
  },
  { name: 'Raid 103', state: 'error', badge: 'Error', work: 'Game status unavailable' },
  {
    name: 'Ember',
    state: 'waiting',
    badge: 'Waiting for resources',
    work: 'Doom Tower progression · no gold keys remain',
    livery: 'demonspawn',
    refusal: 'ACTION_ACCOUNT_BUSY: Wait for the running command for this account to finish.',
  },
  { name: 'Őrségvárosi Łucja Übermüller', state: 'stopped', badge: 'Stopped', work: 'Account stopped' },
  { name: 'Morrow', state: 'running', badge: 'Running', work: 'Iron Twins run' },
  { name: 'Thorn', state: 'running', badge: 'Running', work: 'Demon Lord daily run' },
  { name: 'Isolde', state: 'waiting', badge: 'Waiting for activity', work: 'Classic Arena · Next reset 00:00' },
  { name: 'Bron', state: 'running', badge: 'Running', work: 'Tag Team Arena farming' },
  { name: 'Kestrel', state: 'idle', badge: 'Idle', work: 'Monitoring for eligible work.' },
  { name: 'Maren', state: 'held', badge: 'Stuck', work: 'Unexpected game dialog' },
  { name: 'Ouric', state: 'stopped', badge: 'Stopped', work: 'Account stopped' },
  { name: 'Linnet', state: 'running', badge: 'Running', work: 'Iron Twins run', livery: 'dwarves' },
  { name: 'Garrick', state: 'running', badge: 'Running', work: 'Demon Lord daily run', livery: 'orcs' },
]

export function Accounts() {
  return (
    <div className="row">
      {[5, 8, 14].map(count => (
        <AccountCards key={count} className="rail" role="list" aria-label={`${count} accounts`}>
          {ACCOUNTS.slice(0, count).map((account, index) => (
            <Card key={account.name} account={account} selected={index === 0} />
          ))}
        </AccountCards>
      ))}
    </div>
  )
}

function Card({ account, selected }: { account: Account; selected: boolean }) {
  const { name, state, badge, work, livery, also, countdown, refusal } = account
  const known = state !== 'error'
  const stops = state !== 'stopped' && known
  return (
    <AccountCard
      role="listitem"
      state={state}
      livery={livery}
      selected={selected}
      name={name}
      badge={<StateBadge state={state}>{badge}</StateBadge>}
      countdown={countdown}
      work={
        <>
          <span className="cut" title={work}>
            {work}
          </span>
          {also && <small>{also}</small>}
        </>
      }
      measures={
        <>
          <CardMeasure label="Daily" done={known ? 1 : null} total={known ? 1 : null} />
          <CardMeasure label="Advanced" done={known ? 1 : null} total={known ? 2 : null} />
        </>
      }
      stocks={
        <>
          <CardStock icon="energy" title="Energy: 183 · At or above the regeneration cap" capped={known}>
            {known ? 183 : '—'}
          </CardStock>
          <CardStock icon="silver" title="Silver: 12,400,000">
            {known ? '12.40M' : '—'}
          </CardStock>
          <CardStock icon="gem" title="Gems: 680">
            {known ? 680 : '—'}
          </CardStock>
        </>
      }
      controls={
        <>
          <Button icon={stops ? 'stop' : 'play'} aria-label={`${stops ? 'Stop' : 'Start'} ${name}`} disabled={!known}>
            {stops ? 'Stop' : 'Start'}
          </Button>
          <Button icon="pause" aria-label={`Pause ${name}`} disabled={!known}>
            Pause
          </Button>
          <IconButton icon="sheet" label={`Daily overview for ${name}`} />
          <IconButton icon="cog" label={`Account Settings for ${name}`} disabled={!known} />
        </>
      }
      refusal={refusal}
    >
      {countdown && <CountdownBar left={768} of={900} />}
    </AccountCard>
  )
}
