import './resource-history.css'
import { useState } from 'react'
import { accountOf } from '../../shared/snapshot/reading.ts'
import type { SnapshotAccount } from '../../shared/snapshot/snapshot.ts'
import { useAnswer } from '../feeds/answer.ts'
import type { AreaPanelProps } from '../navigation/panel-props.ts'
import { Button } from '../pieces/button.tsx'
import { AlertBanner, EmptyFamilyNote, Loading, Note } from '../pieces/message.tsx'
import { Page, Section } from '../pieces/section.tsx'
import { monthKey, monthOf } from './calendar.ts'
import { MonthHead, ResourceCalendar } from './resource-calendar.tsx'
import { ResourceChangeTable } from './resource-changes.tsx'

/** What came in and went out, day by day. */
export function ResourceHistoryView({ client }: AreaPanelProps) {
  return (
    <Page>
      {client.identity ? (
        <ResourceHistory accountId={client.identity.accountId} account={accountOf(client.result)} />
      ) : (
        <EmptyFamilyNote>
          no account observed for this client yet — the resource history appears once a snapshot identifies the account
        </EmptyFamilyNote>
      )}
    </Page>
  )
}

interface ResourceHistoryProps {
  accountId: number
  account: SnapshotAccount | null
}

function ResourceHistory({ accountId, account }: ResourceHistoryProps) {
  const [month, setMonth] = useState(() => monthOf(Date.now()))
  const [day, setDay] = useState<string | null>(null)
  const { answer: summaries, error } = useAnswer({
    about: String(accountId),
    ask: () => window.api.getResourceHistoryDays(accountId),
  })
  if (day) return <ResourceDay accountId={accountId} account={account} day={day} onBack={() => setDay(null)} />
  return (
    <>
      <section aria-label="Resource history calendar">
        <MonthHead month={month} onMonth={setMonth} />
        {error && <AlertBanner tone="error">{error}</AlertBanner>}
        {!error && !summaries && <Loading>loading tracked days…</Loading>}
        {summaries && <ResourceCalendar month={month} summaries={summaries} onDay={setDay} />}
      </section>
      <MonthlyTotals accountId={accountId} account={account} month={monthKey(month)} />
    </>
  )
}

function MonthlyTotals({ accountId, account, month }: ResourceHistoryProps & { month: string }) {
  const { answer: rows, error } = useAnswer({
    about: `${accountId} ${month}`,
    ask: () => window.api.getResourceHistoryMonth(accountId, month),
  })
  return (
    <Section title="Monthly totals">
      {error && <AlertBanner tone="error">{error}</AlertBanner>}
      {!error && !rows && <Loading>Loading monthly totals…</Loading>}
      {rows && (
        <ResourceChangeTable
          label={`Resources gained and lost in ${month}`}
          rows={rows}
          account={account}
          period="month"
        />
      )}
    </Section>
  )
}

const date = new Intl.DateTimeFormat(undefined, { dateStyle: 'full', timeZone: 'UTC' })

function ResourceDay({ accountId, account, day, onBack }: ResourceHistoryProps & { day: string; onBack: () => void }) {
  const { answer: rows, error } = useAnswer({
    about: `${accountId} ${day}`,
    ask: () => window.api.getResourceHistoryDay(accountId, day),
  })
  return (
    <>
      <div className="month-head">
        <Button kind="main" onClick={onBack}>
          Back to calendar
        </Button>
        <h2>Resources — {date.format(Date.parse(day))} (UTC)</h2>
      </div>
      {error && <AlertBanner tone="error">{error}</AlertBanner>}
      {!error && !rows && <Loading>loading this day's tracked changes…</Loading>}
      {rows && (
        <section aria-label={`Resource in and out for ${day}`}>
          <ResourceChangeTable
            label={`Resources gained and lost on ${day}`}
            rows={rows}
            account={account}
            period="day"
          />
          {rows.length > 0 && (
            <Note>A reward and a spend within the same sample interval appear as a single net change.</Note>
          )}
        </section>
      )}
    </>
  )
}
