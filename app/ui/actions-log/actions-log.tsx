import { useState } from 'react'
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
  return (
    <Page>
      <RunLog client={client} journal={journal} verbosity={verbosity}>
        {/* biome-ignore lint/a11y/noLabelWithoutControl: the select is the control */}
        <label>
          Verbosity
          <Select
            value={verbosity}
            options={VERBOSITIES}
            onChange={chosen => {
              setVerbosity(chosen)
              saveLogVerbosity(accountId, chosen)
            }}
          />
        </label>
      </RunLog>
    </Page>
  )
}
