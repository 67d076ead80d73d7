/*
 * Lets the player edit which champion families an arena stays away from, in a dialog behind a
 * button. The list itself belongs to the caller: a pick, a removal and a typed ID all go through
 * one toggle, which hands a whole new list to `onChange` at once. Done therefore only closes the
 * dialog and has nothing to save. The typed ID form keeps its own text and refusal, and both are
 * gone when the dialog closes, since the picker is mounted only while it is open.
 */
import './arena.css'
import { type FormEvent, type ReactNode, useState } from 'react'
import { Actions, Button } from '../../pieces/button.tsx'
import { Dialog } from '../../pieces/dialog.tsx'
import { Field } from '../../pieces/field.tsx'
import { Note } from '../../pieces/message.tsx'
import { PickList, PickRow } from '../../pieces/pick-list.tsx'
import { Portrait } from '../../pieces/portrait.tsx'
import { RemoveButton } from '../../pieces/remove-button.tsx'
import { TextField } from '../../pieces/text-field.tsx'
import { useChampions } from '../champions.ts'
import { avoidRefusal, MAX_AVOIDED, toggleAvoided } from './avoid-list.ts'
import { useFearedChampions } from './feared-champions.ts'

interface AvoidListProps {
  /** Families of champions */
  avoided: number[]
  /**
   * Applies to the button that opens the dialog; the picker does not get it.
   */
  disabled: boolean
  /**
   * Gets the complete new list, not the one family that changed.
   */
  onChange: (avoided: number[]) => void
}

/** Opens the list of champions whose teams are not fought. */
export function EditAvoidList({ avoided, disabled, onChange }: AvoidListProps) {
  const [isOpen, setOpen] = useState(false)
  return (
    <Actions>
      <Button aria-haspopup="dialog" aria-expanded={isOpen} disabled={disabled} onClick={() => setOpen(true)}>
        Edit avoid list ({avoided.length})
      </Button>
      {isOpen && <AvoidChampionPicker avoided={avoided} onChange={onChange} onClose={() => setOpen(false)} />}
    </Actions>
  )
}

interface AvoidChampionPickerProps extends Omit<AvoidListProps, 'disabled'> {
  onClose: () => void
}

function AvoidChampionPicker({ avoided, onChange, onClose }: AvoidChampionPickerProps) {
  const { nameOf, gradeOf } = useChampions()
  const champions = useFearedChampions()
  // Adds the family if it is absent and removes it if it is present, so the same function serves
  // the rows, the remove buttons and the typed form. On a full list an addition hands back the
  // same list.
  const toggle = (typeId: number) => onChange(toggleAvoided(avoided, typeId))
  // A full list blocks only rows that are not picked yet; entries can still be removed to make
  // room.
  const isFull = avoided.length >= MAX_AVOIDED

  return (
    <Dialog
      wide
      dismissable
      label="Edit the avoid list"
      onCancel={onClose}
      actions={
        <Button kind="main" onClick={onClose}>
          Done
        </Button>
      }
    >
      <div className="avoid-picker">
        <Half title="Legendary & Mythical champions">
          <PickList
            label="Available champions"
            filterLabel="Filter legendary and mythical champions"
            items={champions}
            textOf={champion => champion.name}
            keyOf={champion => champion.id}
            empty="No Legendary or Mythical champion data available."
            noMatch="No champion matches the filter."
          >
            {({ id, name, rarity }, lit) => {
              // The avoid list holds base IDs of families, so this matches when the champion's own
              // id is that base.
              const picked = avoided.includes(id)
              return (
                <PickRow
                  picked={picked}
                  disabled={isFull && !picked}
                  title={picked ? 'Already in the avoid list' : `Add ${name} to the avoid list`}
                  picture={<Portrait typeId={id} grade={gradeOf(id)} />}
                  aside={<span className="note">{rarity}</span>}
                  onPick={() => toggle(id)}
                >
                  {lit(name)}
                </PickRow>
              )
            }}
          </PickList>
        </Half>
        <Half title="Avoid list">
          <PickList
            label="Avoided champions"
            filterLabel="Filter the avoid list"
            items={avoided}
            textOf={nameOf}
            keyOf={Number}
            empty="No avoided champions yet."
            noMatch="No avoided champions match."
          >
            {(id, lit) => (
              <>
                <Portrait typeId={id} grade={gradeOf(id)} isBanned />
                <span className="cut">{lit(nameOf(id))}</span>
                <RemoveButton label={`Remove ${nameOf(id)} from the avoid list`} onRemove={() => toggle(id)} />
              </>
            )}
          </PickList>
        </Half>
      </div>
      <TypedChampion avoided={avoided} onAdd={toggle} />
    </Dialog>
  )
}

function Half({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h3>{title}</h3>
      {children}
    </section>
  )
}

/** For champions that no list offers */
function TypedChampion({ avoided, onAdd }: { avoided: number[]; onAdd: (typeId: number) => void }) {
  // Kept as text, because a half-typed or wrong entry has to be judged as it was typed and
  // Number('') would pass for 0.
  const [text, setText] = useState('')
  const [refusal, setRefusal] = useState<string | null>(null)

  function add(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // Judged against the current list: on a full one a new family is refused, but an ID whose
    // family is already there is accepted and takes it out. With 200 in the list, typing 206
    // removes 200.
    const refusal = avoidRefusal(text.trim(), avoided)
    // Number ignores spaces around the digits, so this is the same ID that was checked after
    // trimming.
    if (refusal === null) onAdd(Number(text))
    // Set on success too, where null clears the message of an earlier try.
    setRefusal(refusal)
    // The field is emptied even after a refusal; the reason stays until the next submit.
    setText('')
  }

  return (
    <form onSubmit={add}>
      <Field label="Add champion type ID" refusal={refusal}>
        <span className="typed-id">
          <TextField inputMode="numeric" maxLength={10} placeholder="Numeric ID" value={text} onChange={setText} />
          <Button type="submit">Add ID</Button>
        </span>
      </Field>
      <Note>
        For champions outside the Legendary/Mythical pool. A skin ID is stored as its champion’s base ID, so the whole
        family is avoided. Up to 256 unique IDs; names resolve from the installed game’s data when available.
      </Note>
    </form>
  )
}
