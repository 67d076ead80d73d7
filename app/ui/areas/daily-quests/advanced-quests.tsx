import type { DailyPolicyState } from '../../feeds/daily-policy-state.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { EditorFoot } from '../../pieces/editor/area-editor.tsx'
import { Field } from '../../pieces/field.tsx'
import { Note } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { Switch } from '../../pieces/switch.tsx'
import { GlyphSettings } from './glyph-settings.tsx'

interface AdvancedQuestsProps {
  client: Client
  policy: DailyPolicyState
  isShown: boolean
}

/** What the account may spend on advanced quests. */
export function AdvancedQuests({ client, policy, isShown }: AdvancedQuestsProps) {
  const { settings, error, reasons, save } = policy
  const disabled = reasons.length > 0 || !settings
  return (
    <>
      <Section title="Advanced quest automation" aside={<small>saved per account</small>}>
        <Note>The normal artifact enhancement roll uses an accessory when the Advanced accessory quest is open.</Note>
        <Field
          label="Ascend one gear piece"
          note="Ascends one +16 piece from zero to one ascension star when the quest is open."
        >
          <Switch
            checked={settings && (settings.gearAscensionEnabled ?? false)}
            disabled={disabled}
            onChange={gearAscensionEnabled => save({ gearAscensionEnabled })}
          />
        </Field>
        <Field label="Use 3 Glyphs">
          <Switch
            checked={settings && (settings.glyphEnabled ?? false)}
            disabled={disabled}
            onChange={glyphEnabled => save({ glyphEnabled })}
          />
        </Field>
      </Section>
      <GlyphSettings client={client} policy={policy} disabled={disabled} isShown={isShown} />
      <Note>Mastery quest is manual.</Note>
      <EditorFoot>{error === null && reasons.length > 0 && <Note>{reasons.join('. ')}.</Note>}</EditorFoot>
    </>
  )
}
