import './chronicle.css'
import type { ReactNode } from 'react'
import type { Go } from '../navigation/place.ts'
import { LinkButton } from '../pieces/button.tsx'

interface ChronicleProps {
  leadingControl: ReactNode
  go: Go
}

/** The strip at the foot of the window, where the accounts’ latest activity will stand. */
export function Chronicle({ leadingControl, go }: ChronicleProps) {
  return (
    <section className="chronicle" aria-label="Account Activity Chronicle">
      {leadingControl}
      <LinkButton onClick={() => go({ to: 'view', view: 'actions-log' })}>Open Actions log</LinkButton>
    </section>
  )
}
