import './dungeons.css'
import type { CSSProperties } from 'react'

interface EnergyBarProps {
  energy: number
  limit: number
  reserve: number
}

/** What replays may take of the account’s energy today, what is free, and what stays untouched. */
export function EnergyBar({ energy, limit, reserve }: EnergyBarProps) {
  const kept = Math.min(energy, reserve || 0)
  const spent = Math.min(energy - kept, limit || 0)
  const parts = { spend: spent, free: energy - kept - spent, keep: kept }
  return (
    <div className="energy-bar" aria-hidden="true">
      {Object.entries(parts).map(
        ([part, share]) => share > 0 && <i key={part} data-part={part} style={{ '--share': share } as CSSProperties} />,
      )}
    </div>
  )
}
