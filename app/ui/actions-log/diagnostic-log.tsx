import type { AreaPanelProps } from '../navigation/panel-props.ts'
import { Page, Section } from '../pieces/section.tsx'
import { RunLog } from './run-log.tsx'

/** Every line that the engine printed, for developers. */
export function DiagnosticLog({ client, journal }: AreaPanelProps) {
  const account = client.identity ? `account ${client.identity.accountId}` : 'account unknown'
  return (
    <Page>
      <Section title="Diagnostic logs" aside={<small>{account}</small>}>
        <RunLog client={client} journal={journal} verbosity="diagnostic" />
      </Section>
    </Page>
  )
}
