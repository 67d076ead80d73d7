import type { ReactNode } from 'react'
import { Refusal } from '../pieces/message.tsx'
import { Fold } from '../pieces/section.tsx'
import { type State, StateLabel } from '../pieces/state.tsx'

interface FamilyProps {
  title: string
  /** Whether it could be read */
  state: Extract<State, 'done' | 'failed' | 'idle'>
  /** The state in words */
  status: string
  children: ReactNode
}

/** A part of what was read of a game, folded away until somebody looks at it. */
export function Family({ title, state, status, children }: FamilyProps) {
  return (
    <Fold title={title} aside={<StateLabel state={state}>{status}</StateLabel>}>
      {children}
    </Fold>
  )
}

const DISABLED = /^Family \w+ is disabled on this build: /

/** The engine’s own sentence */
export function FamilyError({ sentence }: { sentence: string }) {
  return <Refusal>{DISABLED.test(sentence) ? `FAMILY_DISABLED: ${sentence}` : sentence}</Refusal>
}
