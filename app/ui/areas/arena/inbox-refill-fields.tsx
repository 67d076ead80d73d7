/*
 * Two fields for the inbox refills an arena may use: a switch for those about to expire and a
 * number for additional ones per game day. Neither keeps a value of its own; they show `rules` and
 * report each change through `edit`.
 */
import { inboxRefillsPerDay } from '../../../shared/settings/arena.ts'
import { Field } from '../../pieces/field.tsx'
import { NumberField } from '../../pieces/number-field.tsx'
import { Switch } from '../../pieces/switch.tsx'

/**
 * Both may be absent: the switch then shows off and the number 0.
 */
interface InboxRefillRules {
  useExpiringInboxRefills?: boolean
  additionalInboxRefillsPerDay?: number
}

interface InboxRefillFieldsProps {
  rules: InboxRefillRules
  disabled: boolean
  /**
   * Gets only the rule that changed, so the caller has to merge it into the others.
   */
  edit: (patch: InboxRefillRules) => void
}

/** Which refills an arena may take out of the inbox. */
export function InboxRefillFields({ rules, disabled, edit }: InboxRefillFieldsProps) {
  return (
    <>
      <Field label="Use refills expiring within 24 hours">
        <Switch
          checked={rules.useExpiringInboxRefills ?? false}
          disabled={disabled}
          onChange={useExpiringInboxRefills => edit({ useExpiringInboxRefills })}
        />
      </Field>
      <Field label="Additional refills per game day">
        <NumberField
          min={inboxRefillsPerDay.min}
          max={inboxRefillsPerDay.max}
          value={rules.additionalInboxRefillsPerDay ?? 0}
          disabled={disabled}
          onChange={additionalInboxRefillsPerDay => edit({ additionalInboxRefillsPerDay })}
        />
      </Field>
    </>
  )
}
