import { useId } from 'react'
import { Actions, Button } from '../../pieces/button.tsx'
import { Note } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { Select } from '../../pieces/select.tsx'
import type { QuestTeam } from '../arena/quest-teams.ts'
import { TeamFaces } from '../arena/team-faces.tsx'
import { chooseForRound, isTaken, type Lineup, ROUNDS } from './quest-lineup.ts'
import type { TagArenaPolicyEdits } from './tag-arena-policy.ts'

interface TagTeamsProps {
  policy: TagArenaPolicyEdits
  /** Null while the game is asked */
  teams: QuestTeam[] | null
}

/** Three rounds, twelve champions, none of them twice. */
export function TagTeams({ policy: { rules, edit, isReady }, teams }: TagTeamsProps) {
  const lineup = rules.advancedPresetIds ?? []
  // Until the game has answered, the chosen ones are known by their numbers.
  const known = teams ?? lineup.filter(Boolean).map(id => ({ id, name: '', heroIds: [], typeIds: [] }))
  return (
    <Section title="Advanced quest teams" aside={!teams && <small>Reading presets…</small>}>
      <Note>
        Approve three saved Raid presets to use when the current squads do not meet a faction or affinity quest.
      </Note>
      {teams?.length === 0 && <Note>Read your saved four-champion PvP presets from Raid to choose a lineup.</Note>}
      <div className="rounds">
        {ROUNDS.map(round => (
          <Round
            key={round}
            round={round}
            lineup={lineup}
            teams={known}
            disabled={!isReady || !teams?.length}
            onChoose={preset => edit({ advancedPresetIds: chooseForRound(lineup, round, preset) })}
          />
        ))}
      </div>
      <Actions>
        <Button disabled={!isReady || lineup.length === 0} onClick={() => edit({ advancedPresetIds: [] })}>
          Clear quest lineup
        </Button>
      </Actions>
    </Section>
  )
}

interface RoundProps {
  round: number
  lineup: Lineup
  teams: QuestTeam[]
  disabled: boolean
  onChoose: (preset: number) => void
}

function Round({ round, lineup, teams, disabled, onChoose }: RoundProps) {
  const id = useId()
  const chosen = lineup[round] ?? 0
  const team = teams.find(team => team.id === chosen)
  return (
    <div className="round">
      <label htmlFor={id}>Quest round {round + 1} preset</label>
      <TeamFaces typeIds={team?.typeIds ?? []} />
      <Select
        id={id}
        value={chosen}
        disabled={disabled}
        options={[
          { value: 0, label: 'Select a preset' },
          ...(chosen && !team ? [{ value: chosen, label: `Unavailable preset ${chosen}` }] : []),
          ...teams.map(team => ({
            value: team.id,
            label: team.name || `Preset ${team.id}`,
            disabled: isTaken(team, lineup, round, teams),
          })),
        ]}
        onChange={onChoose}
      />
    </div>
  )
}
