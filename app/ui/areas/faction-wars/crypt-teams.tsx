import './crypt-teams.css'
import { use } from 'react'
import type { GearSquad, SavedTeam, SquadGearSelection } from '../../../shared/squad-gear.ts'
import { validatedSource } from '../../feeds/account-identity.ts'
import { useAnswer } from '../../feeds/answer.ts'
import { useCommand } from '../../feeds/command.ts'
import { IsReadContext } from '../../feeds/policy-gate.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { EmptyFamilyNote, Note, StatusLine } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { Select } from '../../pieces/select.tsx'
import { FACTION_CRYPTS } from '../../words/factions.ts'
import { squadChoices, teamChoices } from '../../words/squads.ts'
import { UnreadSquads } from '../team/unread-squads.tsx'
import { PolicyTroubles } from '../unread-policy.tsx'
import { useEagerChanges } from './eager-changes.ts'

const AREA = 'faction-wars'
const NOTHING_CHOSEN: SquadGearSelection = { teamId: null, squadId: null, liveScope: 'tags' }

type Selections = Record<string, SquadGearSelection>

/** Which team and which gear each crypt is fought with. */
export function CryptTeams({ client }: { client: Client }) {
  const { accountId = 0, identity, open } = validatedSource(client)
  const { answer, error, isLasting, adopt } = useAnswer({
    about: open ? `${accountId}:${identity}` : null,
    chance: use(IsReadContext),
    ask: async () => {
      const { getSquadGear, getSquadGearArea } = window.api
      const [catalog, view] = await Promise.all([getSquadGear(accountId), getSquadGearArea(accountId, AREA)])
      return { catalog, view }
    },
    isWhole: ({ view }) => view.teamIssue === null,
  })
  const { busy, refusal, send } = useCommand()
  const { shown = null, change } = useEagerChanges<Selections>({
    value: answer?.view.cryptSelections ?? (answer && {}),
    busy,
    update: patch =>
      send(async () => {
        let selections = answer?.view.cryptSelections
        for (const [cryptId, selection] of Object.entries(patch as Selections)) {
          const saved = await window.api.saveSquadGearArea(accountId, `${AREA}:${cryptId}`, selection)
          selections = { ...selections, [cryptId]: saved }
          if (answer) adopt({ ...answer, view: { ...answer.view, cryptSelections: selections } })
        }
      }),
  })
  return (
    <Section
      title="Crypt teams"
      label="Faction Wars team settings"
      aside={<StatusLine>{busy && 'Saving…'}</StatusLine>}
    >
      {!answer && error !== null && isLasting && <UnreadSquads accountId={accountId} error={error} />}
      <PolicyTroubles open error={refusal} failure="Preset change could not be saved." />
      <Note>Use a saved squad with a Rare champion for the Rare quest.</Note>
      {!open && <EmptyFamilyNote>Select a validated account to configure teams.</EmptyFamilyNote>}
      {answer?.view.teamIssue && <EmptyFamilyNote>{answer.view.teamIssue}</EmptyFamilyNote>}
      <ul className="crypt-teams">
        {FACTION_CRYPTS.map(({ id, faction, name }) => {
          const selection = shown?.[id] ?? NOTHING_CHOSEN
          const choose = (patch: Partial<SquadGearSelection>) =>
            change(`${id}:${Object.keys(patch)}`, selections => ({
              [id]: { ...NOTHING_CHOSEN, ...selections[id], ...patch, liveScope: 'tags' },
            }))
          const shared = { disabled: !open || !answer, 'aria-busy': busy || undefined }
          return (
            <li key={id}>
              <i className="crest" data-crest={faction} aria-hidden="true" />
              <b>{name}</b>
              <Select
                {...shared}
                aria-label={`${name} team preset`}
                value={selection.teamId}
                options={teamChoices(teamsFor(id, answer?.view.teams), selection.teamId, 'Keep selected team')}
                onChange={teamId => choose({ teamId })}
              />
              <Select
                {...shared}
                aria-label={`${name} gear preset`}
                value={selection.squadId}
                options={squadChoices(squadsFor(id, answer?.catalog.squads), selection.squadId)}
                onChange={squadId => choose({ squadId })}
              />
            </li>
          )
        })}
      </ul>
    </Section>
  )
}

/** Teams that the game keeps for crypts are only offered for their own. */
function teamsFor(cryptId: number, teams: SavedTeam[] = []): SavedTeam[] {
  return teams.some(team => team.cryptId) ? teams.filter(team => team.cryptId === cryptId) : teams
}

function squadsFor(cryptId: number, squads: readonly GearSquad[] = []): GearSquad[] {
  return squads.filter(({ source, area }) => source !== 'native' || area === `${AREA}:${cryptId}`)
}
