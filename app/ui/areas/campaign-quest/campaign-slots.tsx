/*
 * Lets the player fill the campaign team's slots from the account's roster and save them. The
 * chosen slots belong to the caller: a select reports its choice through `onChoose`, and the new
 * team comes back as `slots`. The roster is asked for here and can be refreshed by hand. Saving is
 * judged by the current slots and roster, while the long option lists work on deferred copies that
 * may lag behind for a moment.
 */
import './campaign-slots.css'
import { memo, type ReactNode, useDeferredValue, useMemo } from 'react'
import type { AccountIdentity } from '../../../shared/observation.ts'
import type { CampaignTeam } from '../../../shared/settings/campaign-team.ts'
import { isEligible, type RosterHeroObservation } from '../../../shared/snapshot/roster.ts'
import { useAnswer } from '../../feeds/answer.ts'
import { useCommand } from '../../feeds/command.ts'
import { Actions, Button } from '../../pieces/button.tsx'
import { EditorFoot } from '../../pieces/editor/area-editor.tsx'
import { AlertBanner, EmptyFamilyNote, Loading } from '../../pieces/message.tsx'
import { Portrait } from '../../pieces/portrait.tsx'
import { Select } from '../../pieces/select.tsx'
import { useChampions } from '../champions.ts'

interface CampaignSlotsProps {
  identity: AccountIdentity
  /** Who stands where; 0 is nobody. */
  slots: CampaignTeam
  isOpen: boolean
  busy: boolean
  /** Slots count from 0. */
  onChoose: (slot: number, heroId: number) => void
  /**
   * Called only with a team whose champions are all in the roster, eligible and different from
   * each other.
   */
  onSave: (slots: CampaignTeam) => Promise<void>
  onCancel: () => void
  /** One more control */
  children: ReactNode
}

/** Four champions on their road. */
export function CampaignSlots(props: CampaignSlotsProps) {
  const { identity, slots, isOpen, busy, onChoose, onSave, onCancel, children } = props
  const roster = useAnswer({ about: 'roster', ask: () => window.api.getRoster(identity) })
  const refreshing = useCommand()
  // A refused refresh is shown before an error of the first reading. Either one also takes the
  // place of the loading note.
  const error = refreshing.refusal ?? roster.error
  const champions = useChampions()
  const heroes = roster.answer?.Heroes
  // Undefined for an empty slot, for a champion who is gone and while the roster is not read.
  const find = (id: number) => heroes?.find(hero => hero.Id === id)
  // A roster can have thousands of champions: their lists are filled a moment later, and hold nothing up.
  const offered = useDeferredValue(slots)
  // Starts with an empty list, so that even a roster that is there at once does not delay the
  // first render.
  const offeredHeroes = useDeferredValue(heroes, [])
  // An empty slot or an unread roster finds no hero and so blocks saving: a team is saved whole or
  // not at all.
  const canFight = slots.map(find).every(hero => hero && isEligible(hero))
  // A set drops repeats: 5, 5, 7, 8 leaves three of four, and the team cannot be saved.
  const canSave = canFight && new Set(slots).size === slots.length

  // The fresh roster is handed to the answer above, so the portraits, the options and the check
  // for saving all follow from it.
  const refresh = () => refreshing.send(async () => roster.adopt(await window.api.getRoster(identity)))

  // A disabled fieldset disables every form control inside it, the extra one in `children`
  // included.
  return (
    <fieldset className="group" aria-label="Campaign team slots" disabled={!isOpen}>
      <EditorFoot>{error !== null && <AlertBanner tone="error">{error}</AlertBanner>}</EditorFoot>
      {!heroes && error === null && <Loading>Reading the account’s champions…</Loading>}
      {heroes?.length === 0 && <EmptyFamilyNote>This account has no observed champions.</EmptyFamilyNote>}
      {heroes && (
        <ol className="march">
          {slots.map((id, index) => {
            // Undefined for nobody and for a missing champion alike; only an id other than 0 marks
            // the slot as missing.
            const typeId = find(id)?.TypeId
            return (
              // biome-ignore lint/suspicious/noArrayIndexKey: a slot is its place
              <li key={index}>
                {typeId === undefined ? (
                  <span className="empty-slot" aria-hidden="true" />
                ) : (
                  <Portrait typeId={typeId} grade={champions.gradeOf(typeId)} />
                )}
                <span aria-hidden="true">Slot {index + 1}</span>
                <SlotSelect
                  slot={index}
                  id={id}
                  isMissing={id !== 0 && typeId === undefined}
                  heroes={offeredHeroes}
                  taken={offered}
                  champions={champions}
                  disabled={busy}
                  onChoose={onChoose}
                />
              </li>
            )
          })}
        </ol>
      )}
      <Actions>
        <Button kind="main" busy={busy} disabled={!canSave} onClick={() => onSave(slots)}>
          Save Campaign team
        </Button>
        <Button onClick={onCancel}>Cancel team edit</Button>
        <Button busy={refreshing.busy} onClick={refresh}>
          Refresh roster
        </Button>
        {children}
      </Actions>
    </fieldset>
  )
}

type Hero = Pick<RosterHeroObservation, 'Id' | 'TypeId' | 'Grade' | 'Level' | 'InStorage' | 'InBathhouse'>

interface SlotSelectProps {
  slot: number
  id: number
  /** He has left the account. */
  isMissing: boolean
  heroes: Hero[] | undefined
  taken: CampaignTeam
  champions: ReturnType<typeof useChampions>
  /** A save ends the choice: what was chosen meanwhile would be gone. */
  disabled: boolean
  onChoose: CampaignSlotsProps['onChoose']
}

/**
 * With memo, a select whose props are unchanged skips its render. The deferred lists make use of
 * this: a choice first renders with the old `taken`, and the costly options are rebuilt
 * afterwards.
 */
const SlotSelect = memo(function SlotSelect(props: SlotSelectProps) {
  const { slot, id, isMissing, heroes = [], taken, champions, disabled, onChoose } = props
  const options = useMemo(() => {
    // The slot's own champion is left out, or he would be disabled in the very select that shows
    // him. For slot 0 of 11, 0, 12, 13 the others are 0, 12 and 13, and the copy leaves the team
    // untouched.
    const others = taken.toSpliced(slot, 1)
    // Champions who cannot be chosen stay in the list, disabled, and the label names the vault or
    // training as the reason.
    return heroes.map(hero => ({
      value: hero.Id,
      label: heroLabel(hero, champions.nameOf(hero.TypeId)),
      champion: { typeId: hero.TypeId, grade: champions.gradeOf(hero.TypeId) },
      disabled: !isEligible(hero) || others.includes(hero.Id),
    }))
  }, [slot, heroes, taken, champions])
  // A missing champion gets an entry of his own, so that the slot's value still has an option to
  // match. It is disabled, so he cannot be picked again.
  return (
    <Select
      className="tall"
      aria-label={`Campaign slot ${slot + 1}`}
      value={id}
      disabled={disabled}
      options={[
        { value: 0, label: 'Choose an owned champion' },
        ...(isMissing ? [{ value: id, label: `Missing champion ${id}`, disabled: true }] : []),
        ...options,
      ]}
      onChange={chosen => onChoose(slot, chosen)}
    />
  )
})

/**
 * The instance id tells apart two copies of one champion with the same stars and level. For one
 * who is both in storage and in the bathhouse only the vault is named.
 */
function heroLabel({ Id, Grade, Level, InStorage, InBathhouse }: Hero, name: string): string {
  const reason = InStorage ? ' · Vault (ineligible)' : InBathhouse ? ' · Training (ineligible)' : ''
  return `${name} · ${Grade} stars Lv ${Level} · instance ${Id}${reason}`
}
