import './copy-settings.css'
import { useId, useState } from 'react'
import type { AccountIdentity } from '../../../shared/observation.ts'
import type { CopyPreview, CopyRequest } from '../../../shared/settings-copy.ts'
import { accountIdentityKey } from '../../feeds/account-identity.ts'
import { useKeyed, useLatest } from '../../feeds/keyed.ts'
import { useListenable } from '../../feeds/listenable.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { Badge } from '../../pieces/badge.tsx'
import { Button } from '../../pieces/button.tsx'
import { Checkbox, Group, RadioGroup } from '../../pieces/choice.tsx'
import { Dialog } from '../../pieces/dialog.tsx'
import { Field } from '../../pieces/field.tsx'
import { AlertBanner, Note, Refusal, StatusLine } from '../../pieces/message.tsx'
import { Columns } from '../../pieces/section.tsx'
import { Select } from '../../pieces/select.tsx'
import { CopyReview } from './copy-review.ts'
import { buildCopyRequest, type CopyGroup, copyResultNotice, formatCopyValue, groupCopyRows } from './copy-words.ts'

interface CopySettingsProps {
  /** Whose settings are renewed */
  client: Client
  clients: Client[]
  /** There are unsaved ones. */
  disabled: boolean
}

export function CopySettings({ client, clients, disabled }: CopySettingsProps) {
  const [isOpen, setOpen] = useState(false)
  const [notice, setNotice] = useState<string | null>(null)
  const { identity } = client

  function open() {
    setNotice(null)
    setOpen(true)
  }

  return (
    <>
      <p role="status" className="copy-notice" title={notice ?? undefined}>
        {notice}
      </p>
      <Button
        disabled={disabled || !identity}
        title={
          disabled ? 'Finish saving valid settings before copying.' : 'Copy portable settings from another account'
        }
        onClick={open}
      >
        Copy settings
      </Button>
      {isOpen && identity && (
        <CopyDialog
          destination={{ name: client.name, identity }}
          sources={clients.filter(isAttached).filter(source => source.identity.accountId !== identity.accountId)}
          onNotice={setNotice}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  )
}

type Endpoint = Pick<Client, 'name'> & { identity: AccountIdentity }

function isAttached(client: Client): client is Client & Endpoint {
  return client.phase === 'attached' && client.identity !== null
}

interface CopyDialogProps {
  destination: Endpoint
  sources: Endpoint[]
  onNotice: (notice: string | null) => void
  onClose: () => void
}

const NOTHING_ELSE = { order: false, switches: false, assignments: false }

function CopyDialog({ destination, sources, onNotice, onClose }: CopyDialogProps) {
  const [sourceKey, setSourceKey] = useState('')
  const [choice, setChoice] = useState<CopyRequest>({ scope: 'this-area', include: NOTHING_ELSE })
  const source = sources.find(({ identity }) => accountIdentityKey(identity) === sourceKey)
  const { review, preview, error, isBusy } = useReview(source, destination, buildCopyRequest(choice))
  const latest = useLatest(review)
  const isAll = choice.scope === 'all-areas'
  const noteId = useId()
  const include = (change: Partial<CopyRequest['include']>) =>
    setChoice({ ...choice, include: { ...choice.include, ...change } })

  function preparePreview() {
    onNotice(null)
    void review?.review()
  }

  async function apply() {
    const result = await review?.apply()
    if (!result || latest.current !== review) return
    const notice = copyResultNotice(result.results)
    onNotice(result.error ? notice : (notice ?? 'Classic Arena settings copied.'))
    if (!result.error) onClose()
  }

  return (
    <Dialog
      wide
      title="Copy area settings"
      onCancel={() => isBusy || onClose()}
      actions={
        <>
          <Verdict preview={preview} error={error} />
          <Button kind="quiet" disabled={isBusy} onClick={onClose}>
            Cancel
          </Button>
          <Button disabled={!source} busy={isBusy} onClick={preparePreview}>
            {preview ? 'Refresh preview' : 'Review differences'}
          </Button>
          <Button kind="main" disabled={!preview?.changed || preview.blocked} busy={isBusy} onClick={apply}>
            {isBusy ? 'Working…' : 'Apply changes'}
          </Button>
        </>
      }
    >
      <p>
        Destination: {destination.name} · Account {destination.identity.accountId}
      </p>
      <fieldset className="copy-choice" disabled={isBusy}>
        <Field label="Source account" note={sources.length === 0 && 'No other observed accounts are available.'}>
          <Select
            data-first-focus
            value={source ? sourceKey : ''}
            options={[
              { value: '', label: 'Choose an account' },
              ...sources.map(({ name, identity }) => ({
                value: accountIdentityKey(identity),
                label: `${name} · Account ${identity.accountId} · PID ${identity.pid}`,
              })),
            ]}
            onChange={setSourceKey}
          />
        </Field>
        <Columns>
          <RadioGroup
            label="Scope"
            value={choice.scope}
            options={[
              { value: 'this-area', label: 'This area (Classic Arena)' },
              { value: 'all-areas', label: 'All areas' },
            ]}
            onChange={scope => setChoice({ ...choice, scope })}
          />
          <Group label="Also include (off by default)">
            <Checkbox
              label="Activity switches"
              checked={choice.include.switches}
              onChange={switches => include({ switches })}
            />
            <Checkbox
              label="Champion assignments (Campaign)"
              aria-describedby={noteId}
              checked={isAll && choice.include.assignments}
              disabled={!isAll}
              onChange={assignments => include({ assignments })}
            />
            {isAll && (
              <Checkbox
                label="Run order (complete activity order)"
                checked={choice.include.order}
                onChange={order => include({ order })}
              />
            )}
          </Group>
        </Columns>
      </fieldset>
      <p className="note" id={noteId}>
        All areas can include the Campaign team. Each slot requires one eligible owned champion of the exact same type
        on the destination. Classic Arena has no supported team assignment.
      </p>
      <Note>
        Portable policy copies by default.
        {isAll && ' Live Arena draft priorities apply to champion families across skins.'} Account identity, runtime
        state, holds, journals and saved game teams stay unchanged.
      </Note>
      {source && preview && <Preview source={source} preview={preview} />}
    </Dialog>
  )
}

/** The review of what is chosen now. With another choice, account or session the last one counts no more. */
function useReview(source: Endpoint | undefined, destination: Endpoint, request: CopyRequest) {
  const key = JSON.stringify([source?.identity, destination.identity, request])
  const review = useKeyed(key, () => new CopyReview(source?.identity, destination.identity, request))
  return { review, ...useListenable(review) }
}

function Preview({ source, preview }: { source: Endpoint; preview: CopyPreview }) {
  const { destinationSaved, skipped } = preview
  return (
    <>
      <p>
        Source: {source.name} · Account {source.identity.accountId}
      </p>
      {!destinationSaved && (
        <Note>
          Destination has no saved Classic rules. Old values below are editor defaults; identical values create no
          record.
        </Note>
      )}
      {skipped.map(({ area, reason }) => (
        <StatusLine key={area}>
          {area}: {reason}
        </StatusLine>
      ))}
      {groupCopyRows(preview).map(group => (
        <OldAndNew key={group.area} {...group} />
      ))}
    </>
  )
}

/** Why nothing is copied. It stands by the button, however long the preview is. */
function Verdict({ preview, error }: { preview: CopyPreview | null; error: string | null }) {
  const { warnings = [], blocked = false, changed = true } = preview ?? {}
  return (
    <div className="copy-verdict">
      {warnings.length > 0 && (
        <AlertBanner>
          {warnings.map(({ area, key, id, message }) => (
            <p key={`${area}:${key}:${id}`}>{message}</p>
          ))}
        </AlertBanner>
      )}
      {blocked && <Refusal>The copy is unavailable. Nothing is written.</Refusal>}
      {!changed && <StatusLine>No differences. Nothing to apply.</StatusLine>}
      {error !== null && <AlertBanner tone="error">{error}</AlertBanner>}
    </div>
  )
}

function OldAndNew({ area, rows }: CopyGroup) {
  return (
    <table className="old-and-new">
      <caption>{area}</caption>
      <thead>
        <tr>
          <th scope="col">Setting</th>
          <th scope="col">Old</th>
          <th scope="col">New</th>
        </tr>
      </thead>
      <tbody>
        {rows.map(({ key, label, before, after, changed }) => (
          <tr key={key} data-changed={changed}>
            <td>
              {label} {!changed && <Badge>Unchanged</Badge>}
            </td>
            <td>{formatCopyValue(before)}</td>
            <td>{formatCopyValue(after)}</td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}
