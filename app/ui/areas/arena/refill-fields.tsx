import { gemRefillsPerReset, inboxRefillsPerDay } from '../../../shared/settings/arena.ts'
import { Field } from '../../pieces/field.tsx'
import { NumberField } from '../../pieces/number-field.tsx'
import { Switch } from '../../pieces/switch.tsx'

interface RefillRules {
  useExpiringInboxRefills?: boolean
  additionalInboxRefillsPerDay?: number
  maxGemRefillsPerReset?: number
}

interface RefillFieldsProps {
  policy: {
    rules: RefillRules
    isReady?: boolean
    busy?: boolean
    /** Follows each edit, where it is saved a moment later. */
    edit?: (patch: RefillRules) => void
    /** Gets a number only when that is complete, where it is saved at once. Answers whether it was. */
    save?: (patch: RefillRules) => Promise<boolean>
  }
}

/** Which refills an arena may take out of the inbox. */
export function InboxRefillFields({ policy, perDay }: RefillFieldsProps & { perDay: string }) {
  const { rules, isReady = true, busy, edit, save = edit } = policy
  return (
    <>
      <Field label="Use refills expiring within 24 hours">
        <Switch
          checked={rules.useExpiringInboxRefills ?? false}
          disabled={!isReady}
          aria-busy={busy}
          onChange={useExpiringInboxRefills => save?.({ useExpiringInboxRefills })}
        />
      </Field>
      <Field label={perDay}>
        <RefillNumber policy={policy} name="additionalInboxRefillsPerDay" max={inboxRefillsPerDay.max} />
      </Field>
    </>
  )
}

/** How many refills an arena may buy with gems. */
export function GemRefillField({ policy, note }: RefillFieldsProps & { note: string }) {
  return (
    <Field label="Maximum gem refills per shop reset" note={note}>
      <RefillNumber policy={policy} name="maxGemRefillsPerReset" max={gemRefillsPerReset.max} />
    </Field>
  )
}

interface RefillNumberProps extends RefillFieldsProps {
  name: 'additionalInboxRefillsPerDay' | 'maxGemRefillsPerReset'
  max: number
}

function RefillNumber({ policy: { rules, isReady = true, busy, edit, save }, name, max }: RefillNumberProps) {
  return (
    <NumberField
      min={0}
      max={max}
      value={rules[name] ?? 0}
      disabled={!isReady}
      aria-busy={busy}
      onChange={edit && (value => edit({ [name]: value }))}
      onCommit={save && (value => save({ [name]: value }))}
    />
  )
}
