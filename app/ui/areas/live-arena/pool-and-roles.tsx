/*
 * Lays out the setup view, with the roles board beside the tags and the pick order. All three work
 * on the same draft, and only the tags also need the full roster.
 */
import type { Draft } from './champion-select.tsx'
import type { RosterHero } from './draft-pool.ts'
import { RolesBoard } from './roles-board.tsx'
import { SlotPickOrder } from './slot-pick-order.tsx'
import { Tags } from './tags.tsx'

interface SectionProps {
  draft: Draft
  roster: RosterHero[]
}

export function PoolAndRoles({ draft, roster }: SectionProps) {
  return (
    <div className="setup-pool">
      <RolesBoard draft={draft} />
      <div className="setup-side">
        <Tags draft={draft} roster={roster} />
        <SlotPickOrder draft={draft} />
      </div>
    </div>
  )
}
