import { type ReactNode, use, useState } from 'react'
import { messageOf } from '../../../shared/message-of.ts'
import { nullable, oneOf, record, string } from '../../../shared/shape.ts'
import type {
  GearSquad,
  SquadGearAreaView,
  SquadGearSelection,
  SquadGearValidationResult,
} from '../../../shared/squad-gear.ts'
import { tagPresetIds } from '../../../shared/squad-gear.ts'
import { useAnswer } from '../../feeds/answer.ts'
import { fetchChampionCatalog } from '../../feeds/champion-catalog.ts'
import { useCommand } from '../../feeds/command.ts'
import { isEqual } from '../../feeds/keep-equal.ts'
import { IsReadContext } from '../../feeds/policy-gate.ts'
import { Drafts, useUnsaved } from '../../feeds/unsaved.ts'
import { Actions, Button } from '../../pieces/button.tsx'
import { EditorFoot } from '../../pieces/editor/area-editor.tsx'
import { AlertBanner, EmptyFamilyNote, Loading, StatusLine } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { StateLabel } from '../../pieces/state.tsx'
import { counted } from '../../words/phrases.ts'
import { nameChampionsInText } from '../../words/squads.ts'
import { useChampions } from '../champions.ts'
import { UnsavedNote } from '../save-button.tsx'
import { GearLine } from './gear-line.tsx'
import { judgeGear, targetHeroes } from './gear-verdict.ts'
import { SavedSquads } from './saved-squads.tsx'
import { TeamChoice } from './team-choice.tsx'
import { UnreadSquads } from './unread-squads.tsx'

const drafts = new Drafts<SquadGearSelection>(
  'team-gear',
  record({ teamId: nullable(string), squadId: nullable(string), liveScope: oneOf('tags', 'preset') }),
)

interface TeamGearEditorProps {
  accountId: number | null
  /** As squads know it, such as "dungeons-keeps:206" */
  area: string
}

/** The team that fights in an area, and the gear that it puts on before. */
export function TeamGearEditor({ accountId, area }: TeamGearEditorProps) {
  const { nameOf } = useChampions()
  const { answer, error, isLasting, adopt } = useAnswer({
    about: accountId === null ? null : `${accountId}:${area}`,
    chance: use(IsReadContext),
    ask: async () => {
      const { getSquadGear, getSquadGearArea } = window.api
      const id = accountId ?? 0
      const [catalog, view] = await Promise.all([
        getSquadGear(id),
        getSquadGearArea(id, area),
        fetchChampionCatalog({ refreshIfNull: true }),
      ])
      return { catalog, view }
    },
    isWhole: ({ view }) => view.teamIssue === null,
  })
  const { busy, refusal, send } = useCommand()
  const [notice, setNotice] = useState('')
  const [validation, setValidation] = useState<Validation | null>(null)
  const draft = useUnsaved(drafts.of(accountId, area), answer?.view.selection ?? null, store)

  if (accountId === null) return <EmptyFamilyNote>Waiting for an identified account.</EmptyFamilyNote>
  if (!answer && error !== null && isLasting) return <UnreadSquads accountId={accountId} error={error} />
  if (!answer || !draft.shown) return <Loading>Loading team and gear…</Loading>

  const { catalog, view } = answer
  const selection = draft.shown
  const offered = catalog.squads.filter(squad => isOffered(squad, area, view.selection))
  const squad = offered.find(({ id }) => id === selection.squadId)
  const facts = { area, selection, observation: view, squad, nameOf }
  const verdict = judgeGear(facts)
  const isTeamIncomplete = area === 'tag-team-arena' && selection.teamId !== null && !isTagTeam(selection, view)

  /** One thing at a time, with a word when it is done */
  function act(done: string, command: () => Promise<void>): Promise<boolean> {
    setNotice('')
    return send(async () => {
      await command()
      setNotice(done)
    })
  }

  function store(edited: SquadGearSelection): Promise<boolean> {
    return act('Team settings saved.', async () => {
      const saved = await window.api.saveSquadGearArea(accountId ?? 0, area, edited)
      if (answer) adopt({ ...answer, view: { ...answer.view, selection: saved } })
      setValidation(null)
    })
  }

  function edit(patch: Partial<SquadGearSelection>) {
    setNotice('')
    draft.edit(patch)
  }

  function validate() {
    setValidation(null)
    return act('', async () => {
      const result = await window.api.validateSquadGear(accountId ?? 0, area, selection).catch(messageOf)
      setValidation({ selection, result })
    })
  }

  return (
    <>
      <EditorFoot>
        {refusal !== null && <AlertBanner tone="error">{refusal}</AlertBanner>}
        {notice && <StatusLine state="done">{notice}</StatusLine>}
      </EditorFoot>
      <UnsavedNote isChanged={draft.isChanged} onDiscard={draft.discard} />
      <Section title="Team and gear">
        <GearLine heroIds={targetHeroes(facts)} heroTypes={view.heroTypes} squad={squad} />
        <TeamChoice area={area} selection={selection} view={view} squads={offered} edit={edit} />
        {isTeamIncomplete && (
          <EmptyFamilyNote>
            Choose three different presets with four unique champions per round and no overlap.
          </EmptyFamilyNote>
        )}
        <Verdict state={verdict.isBlocked ? 'held' : verdict.isComplete === false ? 'missed' : 'done'}>
          {verdict.sentence}
        </Verdict>
        <Actions>
          <Button
            kind="main"
            busy={busy}
            disabled={verdict.isBlocked || isTeamIncomplete}
            onClick={() => (draft.isChanged ? draft.save() : store(selection))}
          >
            Save team settings
          </Button>
          <Button busy={busy} disabled={!squad} onClick={validate}>
            Validate gear
          </Button>
        </Actions>
        {validation && isEqual(validation.selection, selection) && (
          <ValidationOutcome result={validation.result} nameOf={nameOf} />
        )}
      </Section>
      <SavedSquads
        squads={offered.filter(({ source, id }) => source === 'native' || id === selection.squadId)}
        captureLabel={area === 'live-arena' ? 'Capture pool gear' : 'Capture from Raid'}
        canCapture={Boolean(targetHeroes(facts)?.length)}
        busy={busy}
        onCapture={name =>
          act('Equipped gear captured.', async () => {
            adopt({ view, catalog: await window.api.captureSquadGear(accountId, area, name, selection) })
          })
        }
      />
    </>
  )
}

/** Imported squads, and what was captured for this area. One captured for all dungeons is only kept where it is used. */
function isOffered({ id, source, area: captured }: GearSquad, area: string, saved: SquadGearSelection): boolean {
  if (source !== 'native' || captured === area) return true
  return captured === 'dungeons-keeps' && area.startsWith('dungeons-keeps:') && id === saved.squadId
}

function isTagTeam(selection: SquadGearSelection, view: SquadGearAreaView): boolean {
  const facts = { area: 'tag-team-arena', selection, observation: view, squad: undefined }
  return tagPresetIds(selection.teamId) !== null && targetHeroes(facts) !== null
}

function Verdict({ state, children }: { state: 'held' | 'missed' | 'done'; children: ReactNode }) {
  return (
    <p className="gear-verdict">
      <StateLabel state={state}>{children}</StateLabel>
    </p>
  )
}

interface Validation {
  /** The choice that was judged: it says nothing of any other. */
  selection: SquadGearSelection
  /** A text says why nothing could be judged. */
  result: SquadGearValidationResult | string
}

interface ValidationOutcomeProps {
  result: Validation['result']
  nameOf: (typeId: number) => string
}

function ValidationOutcome({ result, nameOf }: ValidationOutcomeProps) {
  if (typeof result === 'string') return <AlertBanner tone="error">{result}</AlertBanner>
  const { issues, items, champions, heroTypes } = result
  if (issues.length === 0)
    return (
      <StatusLine state="done">
        Validated {items} requested items across {champions} champions.
      </StatusLine>
    )
  return (
    <AlertBanner>
      Gear validation found {counted(issues.length, 'issue')}.
      <ul>
        {issues.map(issue => (
          <li key={issue}>{nameChampionsInText(issue, heroTypes, nameOf)}</li>
        ))}
      </ul>
    </AlertBanner>
  )
}
