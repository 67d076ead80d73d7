import './bench.css'
import { type KeyboardEvent, memo, useId, useRef, useState } from 'react'
import { Count } from '../../pieces/badge.tsx'
import { useGrowing } from '../../pieces/growing.ts'
import { handOnFocus } from '../../pieces/hand-on-focus.ts'
import { Note } from '../../pieces/message.tsx'
import type { Draft } from './champion-select.tsx'
import { DraftFace } from './draft-face.tsx'
import { isVaulted, type RosterHero, vaultNote } from './draft-pool.ts'
import { DropZone, draggedHero } from './drop-zone.tsx'
import { assignHero, removeHero } from './setup-changes.ts'

/** Tagged champions without a role. It stays in reach while the roles scroll. */
export function Bench({ draft }: { draft: Draft }) {
  const { pool, change, nameOf, gradeOf } = draft
  const menuId = useId()
  const [chosen, setChosen] = useState<number | null>(null)
  const list = useRef<HTMLOListElement>(null)
  const { drawn, onScroll } = useGrowing(pool.unassigned)

  function assign(heroId: number, roleId: string) {
    const face = list.current?.querySelector<HTMLElement>(`[data-hero="${heroId}"] > button`)
    if (face) handOnFocus(face)
    document.getElementById(menuId)?.hidePopover()
    void change(assignHero(heroId, roleId))
  }

  return (
    <DropZone
      className="bench"
      aria-label="Unassigned tagged champions"
      fromRolesOnly
      onDrop={heroId => change(removeHero(heroId))}
    >
      <header>
        <h3>Unassigned Pool</h3>
        <Count value={pool.unassigned.length} />
      </header>
      {pool.unassigned.length === 0 ? (
        <Note>{whyEmpty(draft)}</Note>
      ) : (
        <ol ref={list} className="scrolls" onScroll={onScroll}>
          {drawn.map(hero => (
            <BenchedHero
              key={hero.Id}
              hero={hero}
              name={nameOf(hero.Id)}
              grade={gradeOf(hero.Id)}
              menuId={menuId}
              onChoose={setChosen}
            />
          ))}
        </ol>
      )}
      <div
        id={menuId}
        popover="auto"
        role="menu"
        aria-label={chosen === null ? undefined : `Assign ${nameOf(chosen)} to role`}
        className="popover role-menu"
        onKeyDown={moveInMenu}
      >
        {chosen !== null &&
          draft.policy.roles.map((role, index) => (
            <button
              key={role.id}
              ref={index === 0 ? takeFocus : undefined}
              type="button"
              role="menuitem"
              tabIndex={-1}
              aria-label={`Assign ${nameOf(chosen)} to ${role.name}`}
              onClick={() => assign(chosen, role.id)}
            >
              {role.name}
            </button>
          ))}
      </div>
    </DropZone>
  )
}

function whyEmpty({ policy, pool }: Draft): string {
  if (policy.selectedTags.length === 0) return 'Select one or more champion tags to load your Live Arena pool.'
  if (pool.heroes.size === 0) return 'Roster not loaded'
  if (pool.tagged.length === 0) return 'No roster champions carry the selected tags.'
  return 'All tagged champions are assigned to roles.'
}

interface BenchedHeroProps {
  hero: RosterHero
  name: string
  grade: number | null
  menuId: string
  onChoose: (heroId: number) => void
}

/** Only those that changed are drawn again. */
const BenchedHero = memo(function BenchedHero({ hero, name, grade, menuId, onChoose }: BenchedHeroProps) {
  return (
    <li data-hero={hero.Id}>
      <button
        type="button"
        className="bench-face"
        aria-label={name}
        aria-description={isVaulted(hero) ? vaultNote(hero) : undefined}
        aria-haspopup="menu"
        popoverTarget={menuId}
        onClick={() => onChoose(hero.Id)}
        {...draggedHero(hero.Id)}
      >
        <DraftFace hero={hero} name={name} grade={grade} />
      </button>
    </li>
  )
})

/** It gets the focus in the moment in which the menu opens. */
function takeFocus(item: HTMLElement | null) {
  item?.setAttribute('autofocus', '')
}

function moveInMenu(event: KeyboardEvent<HTMLElement>) {
  const items = [...event.currentTarget.querySelectorAll('button')]
  const at = items.indexOf(event.target as HTMLButtonElement)
  const targets: Record<string, number> = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 }
  const target = targets[event.key]
  if (target === undefined) return
  event.preventDefault()
  items.at(target % items.length)?.focus()
}
