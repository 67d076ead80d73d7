import './measure.css'
import type { CSSProperties } from 'react'

interface TrackProps {
  /** What it measures. Without a label the words beside it already say it, and it is hidden from screen readers. */
  label?: string
  /** Null was not read: the line is dashed. */
  value: number | null
  max: number
  /** It moves towards its end, as work does. Without it, it is a level, as a stock is. */
  progress?: boolean
}

/** How much of something is done or left. Flat: only time burns. */
export function Track({ label, value, max, progress = false }: TrackProps) {
  const Measure = progress ? 'progress' : 'meter'

  if (value === null) return <i className="track unread" aria-hidden="true" />
  return (
    <Measure
      className="track"
      aria-label={label}
      aria-hidden={!label || undefined}
      value={value}
      max={max}
      style={share(value, max)}
    />
  )
}

/** Time that is left, with its burning end. The countdown in figures beside it is what is read aloud. */
export function CountdownBar({ left, of }: { left: number; of: number }) {
  return <i className="countdown-bar" aria-hidden="true" style={share(left, of)} />
}

/** Single keys or tokens: those at hand, then those used. */
export function Pips({ full, used = 0 }: { full: number; used?: number }) {
  const pips = [...Array(full).fill('full'), ...Array(used).fill('used')]
  return (
    <span className="pips" aria-hidden="true">
      {pips.map((kind, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: pips have no identity but their place
        <i key={index} className={kind} />
      ))}
    </span>
  )
}

function share(value: number, max: number) {
  const share = max > 0 ? Math.min(1, Math.max(0, value / max)) : 0
  return { '--share': share } as CSSProperties
}
