import './state.css'
import type { ComponentProps } from 'react'

/** Tone and shape of each state stand in look/states.css. */
export type State =
  | 'running'
  | 'background'
  | 'done'
  | 'paused'
  | 'waiting'
  | 'stopping'
  | 'uncertain'
  | 'missed'
  | 'held'
  | 'error'
  | 'failed'
  | 'ready'
  | 'idle'
  | 'stopped'
  | 'off'
  | 'planned'
  | 'notice'

type StateProps = ComponentProps<'button'> & { state: State }

/** A live word on vellum: what is true of this thing right now. With `popoverTarget` or `onClick` it is a button. */
export function StateBadge(props: StateProps) {
  return <StateMark {...props} kind="state-badge" />
}

/** The same word standing plain, in lists and logs. */
export function StateLabel(props: StateProps) {
  return <StateMark {...props} kind="state-label" />
}

function StateMark({ kind, state, className = '', ...rest }: StateProps & { kind: 'state-badge' | 'state-label' }) {
  const shared = { className: `${kind} ${className}`, 'data-state': state }
  if (rest.popoverTarget || rest.onClick) return <button type="button" {...rest} {...shared} />
  return <span {...(rest as ComponentProps<'span'>)} {...shared} />
}
