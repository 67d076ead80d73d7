import './bans-and-leaders.css'
import { BanPriority } from './ban-priority.tsx'
import type { Draft } from './champion-select.tsx'
import { LeaderSelection } from './leader-selection.tsx'

export function BansAndLeaders({ draft }: { draft: Draft }) {
  return (
    <div className="setup-two">
      <BanPriority draft={draft} />
      <LeaderSelection draft={draft} />
    </div>
  )
}
