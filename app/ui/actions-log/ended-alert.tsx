import './chronicle.css'
import { Button } from '../pieces/button.tsx'
import { AlertBanner } from '../pieces/message.tsx'
import { StateBadge } from '../pieces/state.tsx'
import { alarmOf } from './chronicle-entries.ts'
import type { EndedGame } from './ended-games.ts'

interface EndedAlertProps {
  ended: EndedGame[]
  onRead: (id: string) => void
}

/** What the Chronicle tells of ended games, for the strip, which has none: one line, however many there are. */
export function EndedAlert({ ended, onRead }: EndedAlertProps) {
  if (ended.length === 0) return null
  const readAll = () => {
    for (const { id } of ended) onRead(id)
  }
  return (
    <AlertBanner tone="error" action={<Button onClick={readAll}>Read</Button>}>
      <p className="ended-games" title={ended.map(game => alarmOf(game).notice.message).join('\n')}>
        <StateBadge state="error">{ended.length === 1 ? 'Game ended' : `${ended.length} games ended`}</StateBadge>
        <span className="cut">{ended.map(({ name }) => name).join(', ')}</span>
      </p>
    </AlertBanner>
  )
}
