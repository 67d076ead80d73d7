/*
 * Fields that decide which opponents an arena fights: a limit on team power and the list of
 * champions to avoid. Both work on the caller's policy, stay disabled until it is ready, and send
 * back only the rule they change.
 */
import type { ReactNode } from 'react'
import { opponentPower } from '../../../shared/settings/arena.ts'
import { Field } from '../../pieces/field.tsx'
import { Note } from '../../pieces/message.tsx'
import { NumberField } from '../../pieces/number-field.tsx'
import { Section } from '../../pieces/section.tsx'
import { EditAvoidList } from './avoid-champions.tsx'

/**
 * A missing avoid list is treated as an empty one, while the power limit must be there.
 */
interface OpponentRules {
  maxOpponentTeamPower: number
  avoidChampionIds?: number[]
}

interface OpponentFieldsProps {
  /**
   * `edit` takes a part of the rules: changing the power sends no avoid list, and the other way
   * round.
   */
  policy: { rules: OpponentRules; isReady: boolean; edit: (patch: Partial<OpponentRules>) => void }
  note?: string
}

/** How strong an opponent may be who is fought. */
export function OpponentPower({
  policy: { rules, isReady, edit },
  note,
  label,
}: OpponentFieldsProps & { label: string }) {
  return (
    <Field label={label} note={note}>
      <NumberField
        min={opponentPower.min}
        max={opponentPower.max}
        step={1000}
        value={rules.maxOpponentTeamPower}
        disabled={!isReady}
        onChange={maxOpponentTeamPower => edit({ maxOpponentTeamPower })}
      />
    </Field>
  )
}

/** Whose teams are not fought. `children` stand before the way to their list. */
export function AvoidChampions({
  policy: { rules, isReady, edit },
  note,
  aside,
  children,
}: OpponentFieldsProps & { aside?: ReactNode; children?: ReactNode }) {
  return (
    <Section title="Avoid champions" aside={aside}>
      {children}
      <EditAvoidList
        avoided={rules.avoidChampionIds ?? []}
        disabled={!isReady}
        onChange={avoidChampionIds => edit({ avoidChampionIds })}
      />
      <Note>{note}</Note>
    </Section>
  )
}
