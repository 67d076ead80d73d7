import type { GearSquad, SquadGearAreaView, SquadGearSelection } from '../../../shared/squad-gear.ts'
import { Field } from '../../pieces/field.tsx'
import { EmptyFamilyNote, Note } from '../../pieces/message.tsx'
import { Select } from '../../pieces/select.tsx'
import { squadChoices, teamChoices } from '../../words/squads.ts'

const AREA_NOTES: Record<string, string> = {
  'grim-forest':
    'The saved roster applies when all five champions are in the draw. Other draws use your Champion pick priority.',
  'cursed-city': 'The saved roster must meet the stage’s champion restrictions and awakening requirement.',
}

const SCOPES: { value: SquadGearSelection['liveScope']; label: string }[] = [
  { value: 'tags', label: 'Existing draft tags' },
  { value: 'preset', label: 'Selected preset roster' },
]

interface TeamChoiceProps {
  area: string
  selection: SquadGearSelection
  view: SquadGearAreaView
  squads: GearSquad[]
  edit: (patch: Partial<SquadGearSelection>) => void
}

export function TeamChoice({ area, selection, view, squads, edit }: TeamChoiceProps) {
  const { teamId, squadId, liveScope } = selection
  return (
    <>
      {area === 'tag-team-arena' ? (
        <TagRounds teamId={teamId} view={view} onChange={teamId => edit({ teamId })} />
      ) : (
        <Field label="Raid team">
          <Select
            value={teamId}
            options={teamChoices(view.teams, teamId, 'Keep selected Raid team')}
            onChange={teamId => edit({ teamId })}
          />
        </Field>
      )}
      {view.teamIssue && <EmptyFamilyNote>{view.teamIssue}</EmptyFamilyNote>}
      {AREA_NOTES[area] && <Note>{AREA_NOTES[area]}</Note>}
      {area === 'live-arena' && (
        <Field label="Gear scope">
          <Select value={liveScope} options={SCOPES} onChange={liveScope => edit({ liveScope })} />
        </Field>
      )}
      <Field label="Gear">
        <Select value={squadId} options={squadChoices(squads, squadId)} onChange={squadId => edit({ squadId })} />
      </Field>
    </>
  )
}

const ROUNDS = [0, 1, 2]

interface TagRoundsProps {
  /** Three presets, joined by commas; one that is not chosen yet is empty. */
  teamId: string | null
  view: SquadGearAreaView
  onChange: (teamId: string | null) => void
}

function TagRounds({ teamId, view, onChange }: TagRoundsProps) {
  const presets = teamId?.split(',') ?? []
  const teams = view.teams.filter(({ heroIds }) => heroIds.length === 4)

  function choose(round: number, preset: string | null) {
    const next = ROUNDS.map(place => (place === round ? preset : presets[place]) ?? '')
    onChange(next.some(Boolean) ? next.join(',') : null)
  }

  return (
    <div className="team-rounds">
      {ROUNDS.map(round => (
        <Field key={round} label={`Round ${round + 1} preset`}>
          <Select
            value={presets[round] || null}
            options={teamChoices(teams, presets[round] || null, 'Use staged teams')}
            onChange={preset => choose(round, preset)}
          />
        </Field>
      ))}
    </div>
  )
}
