import './gear-selling.css'
import { useState } from 'react'
import type { GearSellHistoryRow, GearSellPolicy } from '../../shared/settings/gear-sell.ts'
import { UnreadPolicy } from '../areas/unread-policy.tsx'
import { useAccountPolicy } from '../feeds/account-policy.ts'
import { useAnswer } from '../feeds/answer.ts'
import { Badge } from '../pieces/badge.tsx'
import { Actions, Button } from '../pieces/button.tsx'
import { type Fact, FactList } from '../pieces/entry.tsx'
import { Field } from '../pieces/field.tsx'
import { AlertBanner, EmptyState, StatusLine } from '../pieces/message.tsx'
import { Section } from '../pieces/section.tsx'
import { Switch } from '../pieces/switch.tsx'
import { formatCount, formatLocalDateTime } from '../words/figures.ts'
import { gearName } from '../words/gear-names.ts'

interface Account {
  id: number
  name: string
}

/** What is sold after fights, for each account. */
export function GearSelling({ selectedAccount }: { selectedAccount: Account | null }) {
  if (selectedAccount) return <AccountGearSelling key={selectedAccount.id} account={selectedAccount} />
  return (
    <EmptyState title="No account selected">
      <p>
        Post-fight gear selling is configured per account. Select an account from the Fleet rail to load its RSL-Xtender
        sell file.
      </p>
    </EmptyState>
  )
}

function AccountGearSelling({ account: { id, name } }: { account: Account }) {
  const { getGearSellSettings: load, saveGearSellSettings, chooseGearSellFile, reloadGearSellFile } = window.api
  // Each of the commands answers with the record.
  const record = useAccountPolicy<GearSellPolicy, () => Promise<GearSellPolicy>>({
    accountId: id,
    identity: '',
    open: true,
    policy: 'gear-sell',
    load,
    save: (_, command) => command(),
  })
  const { value: policy, busy, error } = record
  const history = useAnswer({ about: String(id), again: policy, ask: () => window.api.getGearSellHistory(id) })
  const [notice, setNotice] = useState('')
  if (!policy) return <UnreadPolicy policy={record} loading="Loading sell settings…" />

  const { hasValidFile, sourcePath } = policy
  const failure = error ?? history.error

  async function act(command: () => Promise<GearSellPolicy>, describe: (saved: GearSellPolicy) => string) {
    setNotice('')
    let done = ''
    const saved = await record.update(async () => {
      const policy = await command()
      done = describe(policy)
      return policy
    })
    if (saved) setNotice(done)
  }

  const sell = (enabled: boolean) =>
    act(
      () => saveGearSellSettings(id, { enabled }),
      saved =>
        saved.enabled ? 'Post-fight gear selling enabled for this account.' : 'Post-fight gear selling disabled.',
    )

  function choose() {
    let isCanceled = false
    const command = async () => {
      const { canceled, settings } = await chooseGearSellFile(id)
      isCanceled = canceled
      return settings
    }
    return act(command, saved => {
      if (isCanceled) return ''
      const hint = saved.enabled ? '' : ' Turn on the switch above to enable selling.'
      return `Loaded ${rulesOf(saved)}.${hint}`
    })
  }

  const reload = () =>
    act(
      () => reloadGearSellFile(id),
      saved => `Reloaded ${rulesOf(saved)}.`,
    )
  const clear = () =>
    act(
      () => window.api.clearGearSellFile(id),
      () => 'Cleared sell file and disabled post-fight gear selling for this account.',
    )

  return (
    <>
      <Section title={name} label="Selected account" aside={<small>Applies to selected account · ID {id}</small>}>
        <Field
          label="Sell post-fight and reward-chest gear"
          note={
            hasValidFile
              ? 'Examines newly earned gear from fight completions and reward chests against the loaded RSL-Xtender sell file. Never scans existing inventory or sells equipped or upgraded gear.'
              : 'Load a valid RSL-Xtender sell-setup JSON file below before enabling automatic selling.'
          }
        >
          <Switch checked={policy.enabled} busy={busy} disabled={!hasValidFile} onChange={sell} />
        </Field>
      </Section>
      <Section
        title="RSL-Xtender sell file"
        aside={<Badge>{hasValidFile ? `Valid v${policy.version}` : 'Not loaded'}</Badge>}
      >
        {hasValidFile ? (
          <>
            <p title={sourcePath ?? undefined}>
              <b>{policy.fileName}</b>
            </p>
            <FactList items={factsOf(policy)} />
          </>
        ) : (
          <p>No sell file loaded for {name}.</p>
        )}
        <Actions>
          <Button busy={busy} onClick={choose}>
            {hasValidFile ? 'Replace sell file…' : 'Select sell file…'}
          </Button>
          {hasValidFile && sourcePath && (
            <Button busy={busy} onClick={reload}>
              Reload file
            </Button>
          )}
          {hasValidFile && (
            <Button kind="quiet" busy={busy} onClick={clear}>
              Clear file
            </Button>
          )}
        </Actions>
        {failure !== null && <AlertBanner tone="error">{failure}</AlertBanner>}
        {notice && <StatusLine state="done">{notice}</StatusLine>}
      </Section>
      <Decisions rows={history.answer ?? []} />
    </>
  )
}

function rulesOf({ fileName, ruleCount }: GearSellPolicy): string {
  return `${fileName} (${ruleCount} rules)`
}

function factsOf(policy: GearSellPolicy): Fact[] {
  const { setsCount, factionsCount, ruleCount, exportedAt, loadedAt, sourcePath } = policy
  const facts: Fact[] = [
    { label: 'Sets', value: setsCount },
    { label: 'Factions', value: factionsCount },
    { label: 'Rules', value: ruleCount },
    { label: 'Exported', value: formatLocalDateTime(exportedAt) },
    { label: 'Loaded', value: formatLocalDateTime(loadedAt) },
    { label: 'Source', value: sourcePath, mono: true },
  ]
  return facts.filter(({ value }) => value !== null)
}

const SHOWN_DECISIONS = 20

/** The newest first */
function Decisions({ rows }: { rows: readonly GearSellHistoryRow[] }) {
  if (rows.length === 0) return null
  const newest = rows.slice(-SHOWN_DECISIONS).reverse()
  return (
    <Section title="Recent post-fight decisions" label="Recent gear decisions">
      <ul className="gear-decisions">
        {newest.map(row => (
          <li key={`${row.at} ${row.id}`} data-sold={row.sold || undefined}>
            <b>{row.sold ? 'Sold' : 'Kept'}</b>
            <span className="cut" title={describeGear(row)}>
              {describeGear(row)}
            </span>
            <span>{row.sold ? `+${formatCount(row.sellPrice)} silver` : row.reason}</span>
          </li>
        ))}
      </ul>
    </Section>
  )
}

/** Such as "5★ Rare Boots (SPD 12 · HP 240, DEF 18) [Inbox]" */
function describeGear({ primary, secondaries, location, ...gear }: GearSellHistoryRow): string {
  const stats = [primary, secondaries.join(', ')].filter(Boolean).join(' · ')
  const place = location === 'inbox' ? ' [Inbox]' : ''
  return `${gearName(gear)}${stats && ` (${stats})`}${place}`
}
