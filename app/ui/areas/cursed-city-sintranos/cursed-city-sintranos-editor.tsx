import { resource } from '../../../shared/resources.ts'
import { cursedCityDefaults } from '../../../shared/settings/cursed-city.ts'
import { accountOf, resourceAmount } from '../../../shared/snapshot/reading.ts'
import { accountSource } from '../../feeds/account-identity.ts'
import { cursedCity, useAreaStatus } from '../../feeds/area-status.ts'
import { useAutosavedPolicy } from '../../feeds/autosaved-policy.ts'
import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { AreaResourceItem } from '../../pieces/editor/area-editor.tsx'
import { EmptyFamilyNote, Note } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { FramedEditor } from '../framed-editor.tsx'
import { RotationRunOrder } from '../rotation-run-order.tsx'
import { SaveStatus } from '../save-status.tsx'
import { SettingSwitches, type SwitchRow } from '../setting-switches.tsx'
import { describeProgress } from './city-words.ts'
import { Districts } from './districts.tsx'

const SAVE_WORDS = {
  saving: 'Saving Cursed City settings…',
  saved: 'Cursed City settings saved.',
  error: 'Cursed City settings were not saved.',
}

const ENCOUNTERS: SwitchRow<'amiusEnabled' | 'prioritizeEclipseKeys' | 'doubleBossEnabled'>[] = [
  {
    member: 'amiusEnabled',
    label: 'Amius',
    note: 'Fight Amius when Raid opens the Eclipse Tower after three Eclipse Keys.',
  },
  {
    member: 'prioritizeEclipseKeys',
    label: 'Target Eclipse Keys first',
    note: 'Favor the shortest routes to Eclipse Keys in enabled districts. Key stages require Double Boss stages to be enabled.',
  },
  {
    member: 'doubleBossEnabled',
    label: 'Double Boss stages',
    note: 'Fight Double Boss stages in enabled districts, including ones that grant Eclipse Keys.',
  },
]

export function CursedCityEditor(props: EditorPanelProps) {
  const { client, journal } = props
  const accountId = client.identity?.accountId
  const { getCursedCitySettings: load, saveCursedCitySettings } = window.api
  const edits = useAutosavedPolicy({
    ...accountSource(client),
    policy: 'cursed-city',
    load,
    editable: policy => policy,
    save: (accountId, _, changes) => saveCursedCitySettings(accountId, changes),
  })
  const { edited: policy, edit } = edits
  const { status, error } = useAreaStatus(cursedCity, client.identity, journal.runs)
  const keys = status?.keys ?? resourceAmount(accountOf(client.result), resource.cursedCityKey)

  const waiting = accountId === undefined && (
    <EmptyFamilyNote>Waiting for an identified account before loading settings.</EmptyFamilyNote>
  )
  const overview = (
    <>
      {waiting}
      <Section
        title="Rotation progress"
        label="Cursed City progress"
        aside={status && <small>Rotation {status.rotationRevision}</small>}
      >
        <Note>Try the first difficulty while it has eligible stages. Both difficulties share the same daily keys.</Note>
        <RotationRunOrder
          first={(policy ?? cursedCityDefaults).preferredDifficulty}
          writable={policy !== null}
          onChange={preferredDifficulty => edit({ preferredDifficulty })}
        >
          {difficulty => (
            <span>{describeProgress(status?.difficulties.find(row => row.difficulty === difficulty))}</span>
          )}
        </RotationRunOrder>
        {error !== null && <EmptyFamilyNote>{error}</EmptyFamilyNote>}
      </Section>
    </>
  )
  const encounters = (
    <>
      {waiting}
      <Section title="Districts" label="Cursed City districts">
        <Districts policy={policy} edit={edit} />
      </Section>
      <Section title="Encounters" label="Cursed City encounters">
        <SettingSwitches rows={ENCOUNTERS} policy={policy} edit={edit} />
      </Section>
    </>
  )
  return (
    <FramedEditor
      {...props}
      area="Cursed City (Sintranos)"
      resourceStrip={
        <AreaResourceItem iconSrc="./resources/CursedCity_Key.png" label="Cursed City keys" value={keys} />
      }
      status={
        <SaveStatus
          policy={edits}
          accountId={accountId}
          loading="Loading account settings…"
          words={SAVE_WORDS}
          readFailure=""
          saveFailure=""
        />
      }
      tabs={[
        { id: 'overview', label: 'Overview', content: overview },
        { id: 'encounters', label: 'Encounters', content: encounters },
      ]}
    />
  )
}
