import { useEffect } from 'react'
import type { DesktopUpdateStatus } from '../../shared/desktop-update.ts'
import { type Answered, useAnswer } from './answer.ts'

/** How the program’s own updates are getting on. What the core tells by itself is newer than any answer. */
export function useDesktopUpdate(): Answered<DesktopUpdateStatus> {
  const status = useAnswer({ about: 'updates', ask: () => window.api.getDesktopUpdateStatus() })
  const { adopt } = status
  useEffect(() => window.api.onDesktopUpdateChanged(adopt), [adopt])
  return status
}
