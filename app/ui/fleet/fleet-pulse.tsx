import './fleet-pulse.css'
import type { Pulse } from './card-status.ts'

/** In their order, with what the operator can do about them */
const PULSES: [pulse: Pulse, label: string, hint?: string][] = [
  ['running', 'Running'],
  ['paused', 'Paused'],
  ['waiting', 'Waiting'],
  ['held', 'Stuck'],
  ['error', 'Error'],
  ['idle', 'Idle'],
  ['stopping', 'Stopping'],
  ['stopped', 'Stopped', 'Auto-start in the Settings starts accounts by itself.'],
]

/** How many accounts are in each state: all is well, or one needs the operator. */
export function FleetPulse({ pulses }: { pulses: Pulse[] }) {
  const counts = PULSES.map(([pulse, label, hint = '']) => {
    const count = pulses.filter(one => one === pulse).length
    return { pulse, label, count, title: `${count} ${label}. ${hint}`.trimEnd() }
  })
  const shown = counts.filter(({ count }) => count > 0)
  const words = shown.map(({ count, label }) => `${count} ${label}`).join(', ') || 'standby'
  return (
    <section aria-label={`Fleet pulse: ${words}`}>
      <ul className="fleet-pulse">
        {shown.map(({ pulse, label, count, title }) => (
          <li key={pulse} data-state={pulse} title={title}>
            <b>{count}</b> <span>{label}</span>
          </li>
        ))}
        {shown.length === 0 && <li data-state="stopped">Fleet standby</li>}
      </ul>
    </section>
  )
}
