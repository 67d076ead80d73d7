import './roles-board.css'
import { type FormEvent, useState } from 'react'
import { Button } from '../../pieces/button.tsx'
import { Note, Refusal } from '../../pieces/message.tsx'
import { TextField } from '../../pieces/text-field.tsx'
import { Bench } from './bench.tsx'
import type { Draft } from './champion-select.tsx'
import { RoleColumn } from './role-column.tsx'
import { addRole, MAX_ROLE_NAME, roleNameRefusal } from './setup-changes.ts'

/** Who is picked steps forward. */
export function RolesBoard({ draft }: { draft: Draft }) {
  return (
    <section className="roles-board" aria-label="Role classification and priority order">
      <NewRole draft={draft} />
      <div className="roles">
        {draft.policy.roles.map(role => (
          <RoleColumn key={role.id} role={role} draft={draft} />
        ))}
      </div>
      <Bench draft={draft} />
      <Note>
        Pick fallback order when a slot’s role is exhausted: highest power remaining in the tagged pool, then highest
        power available on the roster.
      </Note>
    </section>
  )
}

function NewRole({ draft: { policy, change } }: { draft: Draft }) {
  const [name, setName] = useState('')
  const [refusal, setRefusal] = useState<string | null>(null)

  function add(event: FormEvent) {
    event.preventDefault()
    const refusal = roleNameRefusal(name.trim(), policy.roles)
    setRefusal(refusal)
    if (refusal !== null) return
    setName('')
    void change(addRole(name.trim()))
  }

  return (
    <form className="setup-tools" onSubmit={add}>
      <Note>Drag grips to reorder. Drag portraits between roles or select an unassigned portrait to assign.</Note>
      <TextField
        aria-label="New custom role name"
        placeholder="Custom role name…"
        maxLength={MAX_ROLE_NAME}
        value={name}
        onChange={name => {
          setName(name)
          setRefusal(null)
        }}
      />
      <Button type="submit">+ Add role</Button>
      {refusal !== null && <Refusal>{refusal}</Refusal>}
    </form>
  )
}
