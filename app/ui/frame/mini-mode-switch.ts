import { useRef, useState } from 'react'
import { messageOf } from '../../shared/message-of.ts'

export interface MiniMode {
  active: boolean
  switching: boolean
  /** Why the last switch was refused */
  error: string | null
  /** Answers whether the mode changed. Nothing happens while a switch is under way. */
  toggle: () => Promise<boolean>
}

/** Lives as long as the window does: a page that was loaded again finds the strip that it left. */
const MINI_MODE_KEY = 'corva-mini-mode'

/** The window as a narrow strip. The page follows once the core has resized the window. */
export function useMiniMode(): MiniMode {
  const [active, setActive] = useState(() => sessionStorage.getItem(MINI_MODE_KEY) === 'true')
  const [switching, setSwitching] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const underWay = useRef(false)

  async function toggle() {
    if (underWay.current) return false
    underWay.current = true
    setSwitching(true)
    setError(null)
    try {
      await window.api.setMiniMode(!active)
      sessionStorage.setItem(MINI_MODE_KEY, String(!active))
      setActive(!active)
      return true
    } catch (failure) {
      setError(messageOf(failure))
      return false
    } finally {
      underWay.current = false
      setSwitching(false)
    }
  }
  return { active, switching, error, toggle }
}
