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
export function Slip(props: StateProps) {
  return <StateMark {...props} kind="slip" />
}

/** The same word standing plain, in lists and logs. */
export function Word(props: StateProps) {
  return <StateMark {...props} kind="word" />
}

function StateMark({ kind, state, className = '', ...rest }: StateProps & { kind: 'slip' | 'word' }) {
  const shared = { className: `${kind} ${className}`, 'data-state': state }
  if (rest.popoverTarget || rest.onClick) return <button type="button" {...rest} {...shared} />
  return <span {...(rest as ComponentProps<'span'>)} {...shared} />
}
