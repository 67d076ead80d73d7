import './crypt-teams.css'
import type { SquadGearAreaView, SquadGearCatalog, SquadGearSelection } from '../../../shared/squad-gear.ts'
import { validatedSource } from '../../feeds/account-identity.ts'
import { useAnswer } from '../../feeds/answer.ts'
import { useCommand } from '../../feeds/command.ts'
import { useEagerChanges } from '../../feeds/eager-changes.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { AlertBanner, EmptyFamilyNote, Note, StatusLine } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { Select } from '../../pieces/select.tsx'
import { squadOptions } from '../../words/squads.ts'
import { FACTION_CRYPTS } from './crypts.ts'

const AREA = 'faction-wars'
const NOTHING_CHOSEN: SquadGearSelection = { teamId: null, squadId: null, liveScope: 'tags' }

type Selections = Record<string, SquadGearSelection>

/** Which team and which gear each crypt is fought with. */
export function CryptTeams({ client }: { client: Client }) {
  const { accountId = 0, identity, open } = validatedSource(client)
  const { answer, error, adopt } = useAnswer({
    about: open ? `${accountId}:${identity}` : null,
    ask: async () => {
      const { getSquadGear, getSquadGearArea } = window.api
      const [catalog, view] = await Promise.all([getSquadGear(accountId), getSquadGearArea(accountId, AREA)])
      return { catalog, view }
    },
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
      {error !== null && <AlertBanner tone="error">{error}</AlertBanner>}
      {refusal !== null && <AlertBanner tone="error">Preset change could not be saved. {refusal}</AlertBanner>}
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
                options={teamOptions(answer?.view, id, selection.teamId)}
                onChange={teamId => choose({ teamId })}
              />
              <Select
                {...shared}
                aria-label={`${name} gear preset`}
                value={selection.squadId}
                options={gearOptions(answer?.catalog, id, selection.squadId)}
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
function teamOptions(view: SquadGearAreaView | undefined, cryptId: number, saved: string | null) {
  const all = view?.teams ?? []
  const teams = all.some(team => team.cryptId) ? all.filter(team => team.cryptId === cryptId) : all
  const isListed = saved === null || teams.some(({ id }) => id === saved)
  return [
    { value: null, label: 'Keep selected team' },
    ...(isListed ? [] : [{ value: saved, label: `Saved team (${saved})` }]),
    ...teams.map(({ id, name }) => ({ value: id, label: name })),
  ]
}

function gearOptions(catalog: SquadGearCatalog | undefined, cryptId: number, saved: string | null) {
  const squads = (catalog?.squads ?? []).filter(
    ({ source, area }) => source !== 'native' || area === `${AREA}:${cryptId}`,
  )
  const isListed = saved === null || squads.some(({ id }) => id === saved)
  return [
    { value: null, label: 'Keep current gear' },
    ...(isListed ? [] : [{ value: saved, label: 'Unavailable gear preset' }]),
    ...squadOptions(squads),
  ]
}
