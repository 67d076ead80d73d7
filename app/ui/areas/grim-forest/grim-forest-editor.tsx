import { resource } from '../../../shared/resources.ts'
import { type GrimForestPolicy, grimForestDefaults, grimForestPolicy } from '../../../shared/settings/grim-forest.ts'
import { fits } from '../../../shared/shape.ts'
import { accountOf, resourceAmount } from '../../../shared/snapshot/reading.ts'
import { accountSource } from '../../feeds/account-identity.ts'
import { grimForest, useAreaStatus } from '../../feeds/area-status.ts'
import { useAutosavedPolicy } from '../../feeds/autosaved-policy.ts'
import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { AreaResourceItem } from '../../pieces/editor/area-editor.tsx'
import { Field } from '../../pieces/field.tsx'
import { Section } from '../../pieces/section.tsx'
import { Select } from '../../pieces/select.tsx'
import { FramedEditor } from '../framed-editor.tsx'
import { SaveStatus } from '../save-status.tsx'
import { SettingSwitches, type SwitchRow } from '../setting-switches.tsx'
import { ForestOverview } from './forest-overview.tsx'

const ENCOUNTERS: SwitchRow<
  | 'mimicsEnabled'
  | 'treasureGoblinsEnabled'
  | 'areaBossesEnabled'
  | 'finalBossEnabled'
  | 'extraHighZoneEnabled'
  | 'prioritizeGrimCrowns'
>[] = [
  {
    member: 'mimicsEnabled',
    label: 'Mimics',
    name: 'Enable Mimics',
    note: 'Fight Mimics revealed from chest footprints (uses battle-slot dispatch; non-Mimic chests are never fought).',
  },
  {
    member: 'treasureGoblinsEnabled',
    label: 'Treasure Goblins (Phrygius)',
    name: 'Enable Treasure Goblins (Phrygius)',
    note: 'Fight Phrygius encounters for damage milestones only; Phrygius never records defeats.',
  },
  {
    member: 'areaBossesEnabled',
    label: 'Area bosses',
    name: 'Enable Area bosses',
    note: 'Fight the four roaming area bosses; two consecutive confirmed defeats on the same boss in one game day hold only that boss.',
  },
  {
    member: 'finalBossEnabled',
    label: 'Final boss (Leshun)',
    name: 'Enable Final boss (Leshun)',
    note: 'Fight Leshun once 3 Grim Crowns are observed on that difficulty.',
  },
  {
    member: 'extraHighZoneEnabled',
    label: 'Extra High zone fights',
    name: 'Enable Extra High zone fights',
    note: 'Fight Extra High zone stages once Leshun defeat is observed on that difficulty.',
  },
  {
    member: 'prioritizeGrimCrowns',
    label: 'Target Grim Crowns first',
    note: 'Favor open crown defenders and the shortest known routes to the remaining crowns on each difficulty.',
  },
]

const VENDORS: SwitchRow<'vendorGoldEnabled' | 'vendorCoinsEnabled'>[] = [
  { member: 'vendorGoldEnabled', label: 'Grim Gold (Vendor chests)' },
  { member: 'vendorCoinsEnabled', label: 'Grim Coins (Curios)' },
]

const PICK_PRIORITIES: { value: GrimForestPolicy['championPickPriority']; label: string }[] = [
  { value: 'first-five', label: 'First five drawn' },
  { value: 'highest-power', label: 'Highest champion power' },
  { value: 'highest-crit-rate', label: 'Highest crit rate (power breaks ties)' },
]

export function GrimForestEditor(props: EditorPanelProps) {
  const { client, journal } = props
  const { getGrimForestPolicy: load, saveGrimForestPolicy: save } = window.api
  const edits = useAutosavedPolicy({
    ...accountSource(client),
    policy: 'grim-forest',
    load,
    editable: policy => policy,
    save: (accountId, _, changes) => save(accountId, changes),
    isValid: policy => fits(grimForestPolicy, policy),
  })
  const { edited: policy, edit } = edits
  const { preferredDifficulty, championPickPriority } = policy ?? grimForestDefaults
  const status = useAreaStatus(grimForest, client.identity, journal.runs)
  const energy = status.status
    ? status.status.distortedEnergy
    : resourceAmount(accountOf(client.result), resource.distortedEnergy)

  const overview = (
    <ForestOverview
      status={status}
      energy={energy}
      first={preferredDifficulty}
      writable={policy !== null}
      onFirst={preferredDifficulty => edit({ preferredDifficulty })}
    />
  )
  const encounters = (
    <Section title="Encounter rules" label="Independent encounter toggles">
      <SettingSwitches rows={ENCOUNTERS} policy={policy} edit={edit} />
    </Section>
  )
  const team = (
    <Section title="Champion selection">
      <Field label="Champion pick priority">
        <Select
          value={championPickPriority}
          options={PICK_PRIORITIES}
          disabled={!policy}
          onChange={championPickPriority => edit({ championPickPriority })}
        />
      </Field>
    </Section>
  )
  const vendor = (
    <Section title="Vendor currencies" label="Vendor purchases">
      <SettingSwitches rows={VENDORS} policy={policy} edit={edit} />
    </Section>
  )
  return (
    <FramedEditor
      {...props}
      area="Grim Forest"
      resourceStrip={
        <AreaResourceItem iconSrc="./resources/FoggyForest_Energy.png" label="Distorted Energy" value={energy} />
      }
      status={
        <SaveStatus
          policy={edits}
          accountId={client.identity?.accountId}
          invalid="Grim Forest settings contain an invalid value."
        />
      }
      tabs={[
        { id: 'overview', label: 'Overview', content: overview },
        { id: 'encounters', label: 'Encounters', content: encounters },
        { id: 'team', label: 'Team', content: team },
        { id: 'vendor', label: 'Vendor purchases', content: vendor },
      ]}
    />
  )
}
