import { type KeyboardEvent, type MouseEvent, useMemo, useRef, useState } from 'react'
import { useChampionCatalog } from '../../feeds/champion-catalog.ts'
import { Button } from '../../pieces/button.tsx'
import { ChampionOrder } from '../../pieces/champion-order.tsx'
import { Note, Refusal } from '../../pieces/message.tsx'
import { litLetters, PickRow, searched } from '../../pieces/pick-list.tsx'
import { Portrait } from '../../pieces/portrait.tsx'
import { Section } from '../../pieces/section.tsx'
import { TextField } from '../../pieces/text-field.tsx'
import { championNameWithTypeId } from '../../words/champion-names.ts'
import { useFearedChampions } from '../arena/feared-champions.ts'
import { useChampions } from '../champions.ts'
import { findChampions } from './ban-search.ts'
import type { Draft } from './champion-select.tsx'
import { BANS_FULL, banRefusal, isFull, toggleBan } from './setup-changes.ts'

/** The first one that the opponent has is banned. */
export function BanPriority({ draft: { policy, change } }: { draft: Draft }) {
  const { names } = useChampionCatalog()
  const { nameOf, gradeOf } = useChampions()
  const { banPriority } = policy
  return (
    <div>
      <Section
        title="Enemy Ban Priority"
        label="Enemy ban priority"
        aside={<small>{banPriority.length} configured</small>}
      >
        {banPriority.length === 0 ? (
          <Note>No ban priorities configured yet.</Note>
        ) : (
          <div className="priorities scrolls">
            <ChampionOrder
              label="Enemy ban priority list"
              order={banPriority}
              writable
              nameOf={nameOf}
              portraitOf={family => (
                <Portrait
                  typeId={family}
                  grade={gradeOf(family)}
                  title={championNameWithTypeId(family, names)}
                  isBanned
                />
              )}
              removeLabel={name => `Remove ${name} from ban priority`}
              onChange={banPriority => change(() => ({ banPriority }))}
            />
          </div>
        )}
        <Note>
          Bans the highest-priority champion on this list present on the opposing team. Fallback when none matches: ban
          opponent Slot 1.
        </Note>
      </Section>
      <Section title="Search Legendary & Mythical champions">
        <BanSearch banPriority={banPriority} onToggle={typeId => change(toggleBan(typeId))} />
        <TypedBan banPriority={banPriority} onAdd={typeId => change(toggleBan(typeId))} />
      </Section>
    </div>
  )
}

interface BanSearchProps {
  banPriority: number[]
  onToggle: (typeId: number) => void
}

function BanSearch({ banPriority, onToggle }: BanSearchProps) {
  const { gradeOf } = useChampions()
  const champions = useFearedChampions()
  const [text, setText] = useState('')
  const field = useRef<HTMLInputElement>(null)
  const wanted = searched(text)
  const found = useMemo(() => findChampions(champions, wanted), [champions, wanted])

  const isClosed = (typeId: number) => isFull(banPriority) && !banPriority.includes(typeId)

  function toggle(typeId: number) {
    if (isClosed(typeId)) return
    onToggle(typeId)
    setText('')
    field.current?.focus()
  }

  function onKeyDown(event: KeyboardEvent) {
    const [first] = found
    if (event.key === 'Enter' && wanted && first) toggle(first.id)
    if (event.key === 'Escape') setText('')
  }

  return (
    <div className="pick-list ban-search">
      <TextField
        ref={field}
        type="search"
        aria-label="Filter Legendary and Mythical champions for ban list"
        placeholder="Type to search Legendary & Mythical champions…"
        value={text}
        onChange={setText}
        onKeyDown={onKeyDown}
      />
      {isFull(banPriority) && <Note>{BANS_FULL}</Note>}
      {found.length === 0 ? (
        wanted && <Note>No Legendary or Mythical champion matches.</Note>
      ) : (
        <ul className="scrolls" aria-label="Legendary and Mythical ban catalog" onMouseDown={keepFocus}>
          {found.map(({ id, name, rarity }) => {
            const picked = banPriority.includes(id)
            return (
              <li key={id}>
                <PickRow
                  picked={picked}
                  disabled={isClosed(id)}
                  picture={<Portrait typeId={id} grade={gradeOf(id)} />}
                  aside={<span className="note">{picked ? `Added · ${rarity}` : rarity}</span>}
                  onPick={() => toggle(id)}
                >
                  {litLetters(name, wanted)}
                </PickRow>
              </li>
            )
          })}
        </ul>
      )}
    </div>
  )
}

/** Whoever searches types on. */
function keepFocus(event: MouseEvent) {
  event.preventDefault()
}

/** For champions that the search does not know */
function TypedBan({ banPriority, onAdd }: { banPriority: number[]; onAdd: (typeId: number) => void }) {
  const [text, setText] = useState('')
  const [refusal, setRefusal] = useState<string | null>(null)

  function add() {
    const refusal = banRefusal(text.trim(), banPriority)
    setRefusal(refusal)
    if (refusal !== null) return
    setText('')
    onAdd(Number(text))
  }

  return (
    <form
      className="typed-ban"
      onSubmit={event => {
        event.preventDefault()
        add()
      }}
    >
      <TextField
        inputMode="numeric"
        maxLength={10}
        aria-label="Add ban champion type ID"
        placeholder="Manual champion type ID…"
        value={text}
        onChange={text => {
          setText(text)
          setRefusal(null)
        }}
      />
      <Button type="submit">Add ID</Button>
      {refusal !== null && <Refusal>{refusal}</Refusal>}
    </form>
  )
}
