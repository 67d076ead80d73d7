import { resource } from '../../../shared/resources.ts'
import type { IronTwinsPolicy } from '../../../shared/settings/iron-twins.ts'
import { accountOf, resourceAmount } from '../../../shared/snapshot/reading.ts'
import { accountSource } from '../../feeds/account-identity.ts'
import { type AccountPolicyState, useAccountPolicy } from '../../feeds/account-policy.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { Badge } from '../../pieces/badge.tsx'
import { Checkbox } from '../../pieces/choice.tsx'
import { AreaResourceItem } from '../../pieces/editor/area-editor.tsx'
import { EditorUnavailableNotice, StatusLine } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { FramedEditor } from '../framed-editor.tsx'
import { UnreadFile } from '../unread-policy.tsx'
import { KeyWeek } from './key-week.tsx'

export function IronTwinsEditor(props: EditorPanelProps) {
  const { client } = props
  const { getIronTwinsSettings: load, saveIronTwinsSettings: save } = window.api
  const policy = useAccountPolicy<IronTwinsPolicy>({
    ...accountSource(client),
    policy: 'iron-twins',
    load,
    save,
  })
  const team = (
    <Section title="Saved team and battle count" aside={<small>Managed in Raid</small>}>
      <p>Iron Twins uses the battle count saved in Raid for this account, and its team unless one is chosen below.</p>
    </Section>
  )
  return (
    <FramedEditor
      {...props}
      area="Iron Twins"
      resourceStrip={<Stocks client={client} />}
      status={<PolicyStatus hasAccount={client.identity !== null} policy={policy} />}
      tabs={[
        { id: 'refills', label: 'Refills', content: <Refills policy={policy} /> },
        { id: 'team', label: 'Team', content: team },
      ]}
    />
  )
}

function Refills({ policy: { value, error, change, file } }: { policy: AccountPolicyState<IronTwinsPolicy> }) {
  return (
    <>
      {value && <KeyWeek withRefill={value.purchaseSundayKeys} />}
      <Section title="Sunday key refill" aside={<Badge>150 Gems / refill</Badge>}>
        <Checkbox
          label="Allow one key refill per Sunday (UTC)"
          checked={value?.purchaseSundayKeys ?? false}
          disabled={!value}
          onChange={purchaseSundayKeys => change(() => ({ purchaseSundayKeys }))}
        />
        {error !== null && <EditorUnavailableNotice title="Iron Twins policy error" detail={error} />}
        {error !== null && !value && <UnreadFile file={file} error={error} />}
      </Section>
      <Section title="Stage 15 Super Raids" aside={<Badge>20 Energy / attempt</Badge>}>
        <p>Runs use the fortress keys on hand. A victory also costs one key. Keys reset at 00:00 UTC.</p>
      </Section>
    </>
  )
}

function PolicyStatus({ hasAccount, policy }: { hasAccount: boolean; policy: AccountPolicyState<IronTwinsPolicy> }) {
  const { value, busy, error } = policy
  if (error !== null) return <StatusLine />
  if (!hasAccount) return <StatusLine>Account identity not read.</StatusLine>
  if (busy) return <StatusLine state="waiting">Saving…</StatusLine>
  if (!value) return <StatusLine>Loading saved policy…</StatusLine>
  return <StatusLine state="done">Saved for this account.</StatusLine>
}

function Stocks({ client: { name, result } }: { client: Client }) {
  const account = accountOf(result)
  const keys = resourceAmount(account, resource.fortressKey)
  return (
    <>
      <AreaResourceItem
        iconSrc="./resources/DoubleAscend_FortressKey.png"
        label="Fortress keys"
        value={keys}
        title={
          keys === null
            ? `Fortress key balance is not read for ${name}.`
            : `Observed fortress keys in hand for ${name}. A victory costs one key; keys reset at 00:00 UTC.`
        }
      />
      <AreaResourceItem
        iconSrc="./resources/energy.png"
        label="Energy"
        value={account?.Energy ?? null}
        title={
          account
            ? `Observed energy for ${name}. Each Stage 15 attempt spends 20 up front.`
            : `Energy balance is not read for ${name}.`
        }
      />
    </>
  )
}
