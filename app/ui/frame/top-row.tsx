import './top-row.css'
import type { ReactNode } from 'react'
import { Button } from '../pieces/button.tsx'
import type { MiniMode } from './mini-mode-switch.ts'

interface TopRowProps {
  demo: boolean
  miniMode: MiniMode
  /** Navigation that not everybody has */
  children?: ReactNode
}

export function TopRow({ demo, miniMode, children }: TopRowProps) {
  return (
    <header className="top-row">
      <i className="crest" data-crest="raven" aria-hidden="true" />
      <strong>Corvane</strong>
      {demo && <small className="cut">fixture demo</small>}
      {children}
      <Button
        kind="quiet"
        icon={miniMode.active ? 'full' : 'strip'}
        busy={miniMode.switching}
        onClick={() => void miniMode.toggle()}
      >
        {miniMode.active ? 'Full workspace' : 'Mini mode'}
      </Button>
    </header>
  )
}
