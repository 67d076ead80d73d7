/*
 * Draws one role of the draft setup as a column whose champions can be dropped in, reordered and
 * removed, under a head that can rename or delete the role. The column keeps no champion state:
 * each action builds a change with a function from setup-changes and passes it to draft.change,
 * and the new order arrives with the next draft. Only the text of a rename in progress is held
 * locally, until it is saved or dropped.
 */
import { useState } from 'react'
import type { LiveArenaRole } from '../../../shared/settings/live-arena.ts'
import { Icon } from '../../look/icon.tsx'
import { Count } from '../../pieces/badge.tsx'
import { IconButton } from '../../pieces/button.tsx'
import { handOnFocus } from '../../pieces/hand-on-focus.ts'
import { RemoveButton } from '../../pieces/remove-button.tsx'
import { ReorderableList } from '../../pieces/reorder/reorderable-list.tsx'
import { TextField } from '../../pieces/text-field.tsx'
import type { Draft } from './champion-select.tsx'
import { DraftFace, SlotFlag } from './draft-face.tsx'
import { DropZone, draggedHero } from './drop-zone.tsx'
import {
  assignHero,
  deleteRole,
  isCustomRole,
  MAX_ROLE_NAME,
  removeHero,
  renameRole,
  reorderRole,
} from './setup-changes.ts'

interface RoleProps {
  role: LiveArenaRole
  draft: Draft
}

/**
 * The whole column is the drop target, including the empty one, so a first champion can be dropped
 * into a role without a list.
 */
export function RoleColumn({ role, draft }: RoleProps) {
  const { pool, change, nameOf, gradeOf } = draft
  return (
    <DropZone
      className="role"
      aria-label={`${role.name} role column`}
      onDrop={heroId => change(assignHero(heroId, role.id))}
    >
      <RoleHead role={role} draft={draft} />
      {role.championIds.length === 0 ? (
        <p className="role-empty">Drop here</p>
      ) : (
        <ReorderableList
          label={`${role.name} priority list`}
          order={role.championIds}
          writable
          name={nameOf}
          onChange={order => change(reorderRole(role.id, order))}
        >
          {heroId => {
            const name = nameOf(heroId)
            // Turns the place in the pick order into a slot number counting from 1. A champion
            // that isn't picked gives -1 + 1 = 0 and gets no flag, while the first pick gives 1.
            const slot = pool.picks.indexOf(heroId) + 1
            return (
              <>
                <span className="hero" {...draggedHero(heroId, role.id)}>
                  {slot > 0 && <SlotFlag slot={slot} />}
                  <DraftFace hero={pool.heroes.get(heroId)} name={name} grade={gradeOf(heroId)} />
                  <span className="list-name">{name}</span>
                </span>
                <RemoveButton label={`Remove ${name} from ${role.name}`} onRemove={() => change(removeHero(heroId))}>
                  <Icon name="close" />
                </RemoveButton>
              </>
            )
          }}
        </ReorderableList>
      )}
    </DropZone>
  )
}

function RoleHead({ role: { id, name, championIds }, draft: { change } }: RoleProps) {
  // Null means that no rename is going on. An empty text is a valid state while typing, so the
  // tests compare with null instead of checking for a truthy value.
  const [draftName, setDraftName] = useState<string | null>(null)

  // Both leaving the field and pressing Enter lead here. Setting the state doesn't alter draftName
  // within this call, so the typed text can still be read after the field has been told to close.
  function rename() {
    setDraftName(null)
    // Spaces around the name are cut off before saving: " Support " is stored as "Support".
    if (draftName !== null) void change(renameRole(id, draftName.trim()))
  }

  if (draftName !== null)
    return (
      <header>
        <TextField
          autoFocus
          aria-label={`Rename ${name}`}
          maxLength={MAX_ROLE_NAME}
          value={draftName}
          onChange={setDraftName}
          onBlur={rename}
          onKeyDown={event => {
            // Other keys belong to the text field and must pass through untouched.
            if (event.key !== 'Enter' && event.key !== 'Escape') return
            // This needs the field while it is still in the page; the state change that follows
            // replaces it with the plain head.
            handOnFocus(event.currentTarget)
            if (event.key === 'Enter') rename()
            else setDraftName(null)
          }}
        />
      </header>
    )
  // Rename and delete are offered only for custom roles; the count of champions is shown for the
  // built-in ones as well.
  return (
    <header>
      <h3 className="cut" title={name}>
        {name}
      </h3>
      {isCustomRole(id) && (
        <>
          <IconButton icon="pen" label={`Rename ${name}`} onClick={() => setDraftName(name)} />
          <IconButton icon="close" label={`Delete ${name} role`} onClick={() => void change(deleteRole(id))} />
        </>
      )}
      <Count value={championIds.length} />
    </header>
  )
}
