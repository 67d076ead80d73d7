import { useState } from 'react'
import { Field } from '../../pieces/field.tsx'
import { EmptyFamilyNote } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { Select } from '../../pieces/select.tsx'
import { DUNGEONS } from '../../words/dungeons.ts'
import { TeamGearEditor } from './team-gear-editor.tsx'

interface TeamGearProps {
  areaId: string
  accountId: number | null
}

/** Which team and gear an area fights with, under the tab "Team" of its editor. */
export function TeamGear({ areaId, accountId }: TeamGearProps) {
  if (areaId === 'dungeons-keeps') return <DungeonLoadout accountId={accountId} />
  if (areaId === 'doom-tower') return <TowerLoadout accountId={accountId} />
  // Squads know the city by its short name.
  const area = areaId === 'cursed-city-sintranos' ? 'cursed-city' : areaId
  return <TeamGearEditor accountId={accountId} area={area} />
}

const DUNGEON_OPTIONS = [
  { value: 0, label: 'Select a dungeon' },
  ...DUNGEONS.map(({ regionId, name }) => ({ value: regionId, label: name })),
]

function DungeonLoadout({ accountId }: { accountId: number | null }) {
  const [regionId, setRegionId] = useState(0)
  const area = `dungeons-keeps:${regionId}`
  return (
    <>
      <Section title="Dungeon loadout">
        <Field label="Dungeon">
          <Select value={regionId} options={DUNGEON_OPTIONS} disabled={accountId === null} onChange={setRegionId} />
        </Field>
        {accountId === null && <EmptyFamilyNote>Waiting for an identified account.</EmptyFamilyNote>}
      </Section>
      {accountId !== null && regionId !== 0 && <TeamGearEditor key={area} accountId={accountId} area={area} />}
    </>
  )
}

const TOWER_BATTLES = [
  { value: 'doom-tower', label: 'Floors and bosses' },
  { value: 'doom-tower:secret-room', label: 'Secret rooms' },
]

function TowerLoadout({ accountId }: { accountId: number | null }) {
  const [area, setArea] = useState('doom-tower')
  return (
    <>
      <Field label="Tower battle">
        <Select value={area} options={TOWER_BATTLES} onChange={setArea} />
      </Field>
      <TeamGearEditor key={area} accountId={accountId} area={area} />
    </>
  )
}
