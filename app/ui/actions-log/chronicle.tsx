import './chronicle.css'
import { type ReactNode, useCallback, useMemo, useState } from 'react'
import type { ActionRun } from '../../shared/action-runs.ts'
import { selectedAccountKey } from '../feeds/account-identity.ts'
import { useChampionCatalog } from '../feeds/champion-catalog.ts'
import type { ActionRuns } from '../feeds/journal-mirror.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import { Icon } from '../look/icon.tsx'
import type { Go } from '../navigation/place.ts'
import { LinkButton } from '../pieces/button.tsx'
import { Segmented } from '../pieces/choice.tsx'
import { StateBadge, StateLabel } from '../pieces/state.tsx'
import { formatClock } from '../words/figures.ts'
import {
  alarmOf,
  CHRONICLE_FILTERS,
  type ChronicleEntry,
  type ChronicleFilter,
  chronicleEntries,
  describeEntry,
  filterEntries,
} from './chronicle-entries.ts'
import { CHRONICLE_LOG, ChronicleLog } from './chronicle-log.tsx'
import type { EndedGame } from './ended-games.ts'
import { ResizeSeam } from './resize-seam.tsx'

const FIRST_HEIGHT = 184
const EMPTY_HEIGHT = 76
const NO_RUNS: ActionRun[] = []

interface ChronicleProps {
  client: Client | null
  /** Games whose end nobody has read of yet */
  ended: EndedGame[]
  onRead: (id: string) => void
  journal: ActionRuns
  expanded: boolean
  onExpand: (expanded: boolean) => void
  leadingControl: ReactNode
  go: Go
}

/** The strip at the foot of the window: the chosen account’s latest news, and behind it all of its day. */
export function Chronicle(props: ChronicleProps) {
  const { client, ended, onRead, journal, expanded, onExpand, leadingControl, go } = props
  const runs = useMemo(() => ownRuns(client, journal), [client, journal])
  const notice = client?.events.find(event => event.kind === 'gear-sync' && isOf(client, event.accountId)) ?? null
  const entries = useMemo(() => chronicleEntries(runs, notice), [runs, notice])
  const { filter, openId, onFilter, onOpen } = useLogView(selectedAccountKey(client))
  const shown = useMemo(() => filterEntries(entries, filter), [entries, filter])
  const [height, setHeight] = useState(FIRST_HEIGHT)
  const [alarm] = ended.map(alarmOf)
  const blockSize = alarm || entries.length > 0 ? height : EMPTY_HEIGHT
  const name = client?.name
  const empty = `No actions journaled yet${name ? ` for ${name}` : ''}`
  const options = CHRONICLE_FILTERS.map(value => ({
    value,
    label: value === 'All' ? `All (${entries.length})` : value,
  }))
  const openLog = () => {
    onExpand(false)
    go({ to: 'view', view: 'actions-log' })
  }
  return (
    <section className="chronicle" aria-label="Account Activity Chronicle" style={expanded ? { blockSize } : undefined}>
      {expanded && <ResizeSeam label="Resize Activity Chronicle" height={height} onChange={setHeight} />}
      {expanded && (
        <ChronicleLog
          label={`Activity Chronicle for ${name ?? 'selected account'}`}
          ended={ended}
          onRead={onRead}
          entries={shown}
          empty={entries.length === 0 ? empty : `No ${filter.toLowerCase()} recorded.`}
          openId={openId}
          onOpen={onOpen}
        />
      )}
      <div className="chronicle-bar">
        {leadingControl}
        {expanded && <Segmented label="Filter Chronicle" value={filter} options={options} onChange={onFilter} />}
        <Ticker name={name} latest={alarm ?? entries[0]} empty={empty} expanded={expanded} onExpand={onExpand} />
        <LinkButton onClick={openLog}>Open Actions log</LinkButton>
      </div>
    </section>
  )
}

/** Stays while the log is closed. Another account starts with everything, and with nothing open. */
function useLogView(account: string) {
  const first = { account, filter: 'All' as ChronicleFilter, openId: null as string | null }
  const [view, setView] = useState(first)
  if (view.account !== account) setView(first)
  const onFilter = (filter: ChronicleFilter) => setView({ ...view, filter })
  const onOpen = useCallback((openId: string | null) => setView(view => ({ ...view, openId })), [])
  return { ...view, onFilter, onOpen }
}

/** A session can outlive a change of the account: only while nobody knows whose it is, all its runs count. */
function ownRuns(client: Client | null, { runs, byAccount }: ActionRuns): ActionRun[] {
  if (!client) return NO_RUNS
  if (client.identity) return byAccount[client.identity.accountId] ?? NO_RUNS
  return runs.filter(run => run.sessionId === client.sessionId).reverse()
}

function isOf({ identity }: Client, accountId: number | undefined): boolean {
  return identity !== null && identity.accountId === accountId
}

interface TickerProps extends Pick<ChronicleProps, 'expanded' | 'onExpand'> {
  name: string | undefined
  latest: ChronicleEntry | undefined
  empty: string
}

/** The latest news in one line. It opens the log, and closes it again from the same place. */
function Ticker({ name, latest, empty, expanded, onExpand }: TickerProps) {
  const { names } = useChampionCatalog()
  const told = latest && !expanded ? describeEntry(latest, names) : null
  const title = expanded ? 'Collapse Activity Chronicle' : 'Open Activity Chronicle'
  const news = told ? `Latest activity: ${told.message}` : empty
  const isAlarm = told?.state === 'error'
  const Word = isAlarm ? StateBadge : StateLabel
  return (
    <button
      type="button"
      className="ticker"
      title={title}
      aria-expanded={expanded}
      aria-controls={expanded ? CHRONICLE_LOG : undefined}
      onClick={() => onExpand(!expanded)}
    >
      <span className="spoken">{expanded ? title : `${news} · ${title}`}</span>
      {expanded && <span aria-hidden="true">Collapse log</span>}
      {expanded && <Icon name="down" />}
      {!expanded && (
        <span className="news" aria-hidden="true">
          {latest && told ? (
            <>
              <time dateTime={latest.iso}>{formatClock(latest.iso)}</time>
              <span hidden={isAlarm}>{name}</span>
              <span className="label">{told.label}</span>
              <Word state={told.state}>{told.status}</Word>
              <span className="cut" title={told.message}>
                {told.message}
              </span>
            </>
          ) : (
            empty
          )}
        </span>
      )}
    </button>
  )
}
