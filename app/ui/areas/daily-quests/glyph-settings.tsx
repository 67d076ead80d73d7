import { type FormEvent, useState } from 'react'
import { type GlyphPolicy, glyphPolicy } from '../../../shared/settings/daily-policy.ts'
import { integer, list, record } from '../../../shared/shape.ts'
import { AccountPolls, useAccountPoll } from '../../feeds/account-polls.ts'
import type { DailyPolicyState } from '../../feeds/daily-policy-state.ts'
import { Drafts, useUnsaved } from '../../feeds/unsaved.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { Actions, Button } from '../../pieces/button.tsx'
import { Field } from '../../pieces/field.tsx'
import { Note, StatusLine } from '../../pieces/message.tsx'
import { RemoveButton } from '../../pieces/remove-button.tsx'
import { Columns, Section } from '../../pieces/section.tsx'
import { Select } from '../../pieces/select.tsx'
import {
  GLYPH_GEAR_LEVELS,
  GLYPH_TYPES,
  type GlyphType,
  glyphLabel,
  glyphMaterialsOf,
} from '../../words/glyph-materials.ts'
import { SaveButton } from '../save-button.tsx'
import { GlyphRack } from './glyph-rack.tsx'

const stocks = new AccountPolls(identity => window.api.getGlyphStock(identity), 15_000)

/** Nothing chosen is stored as no policy. */
const NO_GLYPHS: GlyphPolicy = { gearLevel: 0, materialIds: [] }

const drafts = new Drafts<GlyphPolicy>(
  'glyphs',
  record({ ...glyphPolicy.members, materialIds: list(integer, { distinct: true }) }),
)

const LEVELS = GLYPH_GEAR_LEVELS.map(value => ({ value, label: value === 0 ? '0' : `+${value}` }))
const TYPES = GLYPH_TYPES.map(value => ({ value, label: value }))

interface GlyphSettingsProps {
  client: Client
  policy: DailyPolicyState
  disabled: boolean
  /** The stock is read for nobody else. */
  isShown: boolean
}

/** Which Glyphs may be used up, and on which gear. */
export function GlyphSettings({ client, policy, disabled, isShown }: GlyphSettingsProps) {
  const { settings, busy, gateReasons } = policy
  const stored = settings && (settings.glyphPolicy ?? NO_GLYPHS)
  const draft = useUnsaved(drafts.of(client.identity?.accountId), stored, glyphs =>
    policy.save({ glyphPolicy: glyphs.materialIds.length > 0 ? glyphs : null }),
  )
  const { gearLevel, materialIds } = draft.shown ?? NO_GLYPHS
  // A level alone says nothing.
  const isChanged = draft.isChanged && (materialIds.length > 0 || stored?.materialIds.length !== 0)
  const canRead = gateReasons.length === 0
  const reading = useAccountPoll(stocks, canRead && isShown ? client.identity : null)
  const stock = reading.error === null ? reading.status : null

  function submit(event: FormEvent) {
    event.preventDefault()
    if (isChanged) void draft.save()
  }

  return (
    <form onSubmit={submit}>
      <Section title="Glyphs">
        <Note>
          Each application picks random five- or six-star gear at this level with a matching substat that has no Glyph.
        </Note>
        {stock ? (
          <GlyphRack stock={stock} chosen={materialIds} />
        ) : (
          canRead && (
            <StatusLine>{reading.error === null ? 'Reading Glyph stock…' : 'Glyph stock unavailable'}</StatusLine>
          )
        )}
        <Columns>
          <Field label="Gear level">
            <Select
              value={gearLevel}
              options={LEVELS}
              disabled={disabled}
              onChange={gearLevel => draft.edit({ gearLevel })}
            />
          </Field>
          <GlyphChoice
            chosen={materialIds}
            stock={stock}
            disabled={disabled}
            onAdd={id => draft.edit({ materialIds: [...materialIds, id] })}
          />
        </Columns>
      </Section>
      {materialIds.length > 0 && (
        <Section title="Selected Glyphs">
          <ul className="plain-list" aria-label="Selected Glyphs">
            {materialIds.map(id => (
              <li key={id}>
                {glyphLabel(id)}
                <RemoveButton
                  label={`Remove ${glyphLabel(id)}`}
                  disabled={disabled}
                  onRemove={() => draft.edit({ materialIds: materialIds.filter(other => other !== id) })}
                />
              </li>
            ))}
          </ul>
        </Section>
      )}
      <SaveButton draft={{ ...draft, isChanged }} busy={busy} disabled={disabled}>
        Save Glyph settings
      </SaveButton>
    </form>
  )
}

interface GlyphChoiceProps {
  chosen: number[]
  stock: Record<string, number> | null
  disabled: boolean
  onAdd: (materialId: number) => void
}

/** Offers the first Glyph of a type that is not chosen yet. */
function GlyphChoice({ chosen, stock, disabled, onAdd }: GlyphChoiceProps) {
  const [type, setType] = useState<GlyphType>('HP')
  const [picked, setPicked] = useState<number | null>(null)
  const glyphs = glyphMaterialsOf(type)
  const offered = glyphs.find(({ id }) => id === picked) ?? glyphs.find(({ id }) => !chosen.includes(id)) ?? glyphs[0]
  const id = offered?.id ?? 0

  function choose(type: GlyphType) {
    setType(type)
    setPicked(null)
  }

  function add() {
    onAdd(id)
    setPicked(null)
  }

  return (
    <>
      <Field label="Glyph type">
        <Select value={type} options={TYPES} disabled={disabled} onChange={choose} />
      </Field>
      <Field label="Glyph rank">
        <Select
          value={id}
          disabled={disabled}
          options={glyphs.map(({ id, rank }) => ({
            value: id,
            label: stock?.[id] === undefined ? `${rank}★` : `${rank}★ · ${stock[id]} available`,
          }))}
          onChange={setPicked}
        />
      </Field>
      <Actions>
        <Button disabled={disabled || chosen.includes(id)} onClick={add}>
          Add Glyph
        </Button>
      </Actions>
    </>
  )
}
