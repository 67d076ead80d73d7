import './run-log.css'
import { memo, type ReactNode, useMemo, useState } from 'react'
import type { ActionRun } from '../../shared/action-runs.ts'
import type { ChampionNameTable } from '../../shared/champions.ts'
import { useChampionCatalog } from '../feeds/champion-catalog.ts'
import type { AreaPanelProps } from '../navigation/panel-props.ts'
import { Button } from '../pieces/button.tsx'
import { EmptyFamilyNote, Note } from '../pieces/message.tsx'
import { Timeline, TimelineThread } from '../pieces/timeline.tsx'
import { runsForAccount } from '../words/action-words.ts'
import { runTimelineEntries } from '../words/run-timeline.ts'
import { ExportLogs } from './export-logs.tsx'
import { JournalAlert } from './journal-alert.tsx'
import type { LogVerbosity } from './log-verbosity.ts'
import { RunOutput } from './run-output.tsx'

const RUN_PAGE_SIZE = 200

interface RunLogProps extends Pick<AreaPanelProps, 'client' | 'journal'> {
  verbosity: LogVerbosity
  /** Stands first among its tools. */
  children?: ReactNode
}

/** What was done for an account, run by run and page by page. */
export function RunLog({ client, journal, verbosity, children }: RunLogProps) {
  const { runs } = journal
  const { names } = useChampionCatalog()
  const [limit, setLimit] = useState(RUN_PAGE_SIZE)
  const accountId = client.identity?.accountId ?? null
  const own = useMemo(() => runsForAccount(runs, client.sessionId, accountId), [runs, client.sessionId, accountId])
  const shown = own.slice(0, limit)
  const left = own.length - shown.length
  return (
    <div className="run-log">
      <JournalAlert journal={journal} />
      <ExportLogs client={client}>{children}</ExportLogs>
      {own.length === 0 && (
        <EmptyFamilyNote>
          no runs journaled for this account/session yet — results are owned by the main process and retained across tab
          changes and restarts
        </EmptyFamilyNote>
      )}
      {own.length > 0 && verbosity === 'extended' && (
        <Timeline label="Actions log console">
          {shown.map(run => (
            <RunThread key={run.id} run={run} names={names} />
          ))}
        </Timeline>
      )}
      {verbosity === 'diagnostic' && shown.map(run => <RunOutput key={run.id} run={run} />)}
      {left > 0 && (
        <p className="older-runs">
          Showing newest {shown.length} of {own.length} runs.
          <Button onClick={() => setLimit(limit + RUN_PAGE_SIZE)}>Show older runs ({left} remaining)</Button>
        </p>
      )}
      <Note>
        Uncertain runs are never retried automatically — only the unverified action or target is held until a fresh read
        reconciles it, while other eligible activities continue.
      </Note>
    </div>
  )
}

/** A run that did not change keeps its line, and is not even told again. */
const RunThread = memo(function RunThread({ run, names }: { run: ActionRun; names?: ChampionNameTable | null }) {
  return <TimelineThread entries={runTimelineEntries(run, names)} />
})
