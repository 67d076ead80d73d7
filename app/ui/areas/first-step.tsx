import { type ReactNode, useState } from 'react'
import { AlertBanner } from '../pieces/message.tsx'
import { StateLabel } from '../pieces/state.tsx'

interface FirstStepProps {
  isDone: boolean
  action?: ReactNode
  /** What the area needs before it can play. It stays true when that is done. */
  children: ReactNode
}

/** Begins the editor of an area that is not set up. Done, it keeps its place: the settings below must not move. */
export function FirstStep({ isDone, action, children }: FirstStepProps) {
  const [isNeeded] = useState(!isDone)
  if (!isNeeded) return null
  return (
    <AlertBanner action={action}>
      <StateLabel state={isDone ? 'done' : 'missed'}>{isDone ? 'Set up' : 'Not set up'}</StateLabel>
      <p>{children}</p>
    </AlertBanner>
  )
}
