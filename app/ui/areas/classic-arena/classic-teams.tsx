import { Checkbox } from '../../pieces/choice.tsx'
import { Entry } from '../../pieces/entry.tsx'
import { Note } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import type { QuestTeam } from '../arena/quest-teams.ts'
import { TeamFaces } from '../arena/team-faces.tsx'
import type { ClassicPanelProps } from './classic-opponents.tsx'

interface ClassicTeamsProps extends ClassicPanelProps {
  /** Saved in the game; null while it is asked. */
  saved: QuestTeam[] | null
}

export function ClassicTeams({ client, policy: { rules, edit, isReady }, saved }: ClassicTeamsProps) {
  const approved = rules.advancedPresetIds ?? []
  // What was approved can be taken back, also when the game no longer lists it.
  const missing = approved.filter(id => !saved?.some(team => team.id === id))
  const teams: QuestTeam[] = [...(saved ?? []), ...missing.map(id => ({ id, name: '', heroIds: [], typeIds: [] }))]
  const approve = (id: number, on: boolean) =>
    edit({ advancedPresetIds: on ? [...approved, id] : approved.filter(other => other !== id) })
  return (
    <>
      <Section title="Saved attack team" aside={<small>Managed in Raid</small>}>
        <p>
          Classic Arena uses <b>{client.name}</b>’s current Raid squad for ordinary fights, unless one is chosen below,
          and turns Auto-Battle on before Start.
        </p>
        <Note>Manage your default attack team and presets in Raid’s Classic Arena team selection dialog.</Note>
      </Section>
      <Section title="Advanced quest teams" aside={!saved && <small>Reading presets…</small>}>
        <Note>Approve four-champion Raid presets the bot can select for an open faction or affinity quest.</Note>
        {saved && teams.length === 0 && <Note>No saved four-champion Raid presets are available.</Note>}
        {teams.length > 0 && (
          <ul className="quest-teams">
            {teams.map(({ id, name, typeIds }) => (
              <li key={id}>
                <Checkbox
                  label={
                    <>
                      {name || `Raid preset ${id}`}
                      <TeamFaces typeIds={typeIds} />
                    </>
                  }
                  checked={approved.includes(id)}
                  disabled={!isReady}
                  onChange={on => approve(id, on)}
                />
              </li>
            ))}
          </ul>
        )}
      </Section>
      <Section
        title="Observed team & roster reads"
        label="Team and roster observation status"
        aside={<small>Read-only snapshot</small>}
      >
        <ul>
          <Entry name="Saved attack squad" value={null} />
        </ul>
        <Note>Classic Arena attack-team selection is not published in the observation snapshot.</Note>
      </Section>
    </>
  )
}
