import { useId, useState } from 'react'
import type { AreaPanelProps } from '../navigation/panel-props.ts'
import { Page } from '../pieces/section.tsx'
import { Select } from '../pieces/select.tsx'
import { type LogVerbosity, readLogVerbosity, saveLogVerbosity } from './log-verbosity.ts'
import { RunLog } from './run-log.tsx'

const VERBOSITIES: { value: LogVerbosity; label: string }[] = [
  { value: 'extended', label: 'Extended' },
  { value: 'diagnostic', label: 'Diagnostic' },
]

/** What was done for the account, in as many words as the operator wants. */
export function ActionsLog({ client, journal }: AreaPanelProps) {
  const accountId = client.identity?.accountId ?? null
  const [verbosity, setVerbosity] = useState(() => readLogVerbosity(accountId))
  const id = useId()
  return (
    <Page>
      <RunLog client={client} journal={journal} verbosity={verbosity}>
        <label htmlFor={id}>Verbosity</label>
        <Select
          id={id}
          value={verbosity}
          options={VERBOSITIES}
          onChange={chosen => {
            setVerbosity(chosen)
            saveLogVerbosity(accountId, chosen)
          }}
        />
      </RunLog>
    </Page>
  )
}
