import type { FormEvent, ReactNode } from 'react'
import type { PolicyName } from '../../shared/requests.ts'
import { fits, type Shape } from '../../shared/shape.ts'
import type { AreaPolicy } from '../feeds/area-policies.ts'
import { Drafts, useUnsaved } from '../feeds/unsaved.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import { FirstStep } from './first-step.tsx'
import { SaveButton } from './save-button.tsx'
import { PolicyTroubles, UnreadPolicy } from './unread-policy.tsx'

/** All but the switch of the area, which belongs to the Run order */
type FormOf<Policy> = Omit<Policy, 'enabled'>

export interface FormProps<Policy> {
  form: FormOf<Policy>
  edit: (patch: Partial<FormOf<Policy>>) => void
}

/** Begun forms of an area, named as its policy is */
export function formDrafts<Policy extends { enabled: boolean }>(policy: PolicyName, shape: Shape<Policy>) {
  return new Drafts<FormOf<Policy>>(policy, { fault: form => shape.fault({ ...(form as object), enabled: true }) })
}

interface SavedFormProps<Policy extends { enabled: boolean }> {
  client: Client
  policy: AreaPolicy<Policy>
  shape: Shape<Policy>
  drafts: Drafts<FormOf<Policy>>
  /** Stands there without an account, and until the settings are read. */
  select: string
  loading: string
  firstStep: { isDone: (saved: Policy) => boolean; text: string }
  saveLabel: string
  isComplete?: (form: FormOf<Policy>) => boolean
  children: (props: FormProps<Policy>) => ReactNode
}

/** The rules of an area that are saved together, by a button. */
export function SavedForm<Policy extends { enabled: boolean }>(props: SavedFormProps<Policy>) {
  const { client, policy, shape, drafts, select, loading, firstStep, saveLabel, isComplete, children } = props
  const { value, open, busy, error } = policy
  const draft = useUnsaved<FormOf<Policy>>(drafts.of(client.identity?.accountId), value && formOf(value), edited =>
    policy.update(edited as Partial<Policy>),
  )
  const { shown: form, edit } = draft
  if (!value || !form) return <UnreadPolicy policy={policy} open={open} select={select} loading={loading} />

  function submit(event: FormEvent) {
    event.preventDefault()
    if (fits(shape, { ...form, enabled: true })) void draft.save()
  }

  return (
    <form onSubmit={submit}>
      <FirstStep isDone={firstStep.isDone(value)}>{firstStep.text}</FirstStep>
      <fieldset disabled={!open}>
        {children({ form, edit })}
        <PolicyTroubles open={open} error={error} />
        <SaveButton draft={draft} busy={busy} disabled={isComplete?.(form) === false}>
          {saveLabel}
        </SaveButton>
      </fieldset>
    </form>
  )
}

function formOf<Policy extends { enabled: boolean }>({ enabled: _, ...form }: Policy): FormOf<Policy> {
  return form
}
