import { useCallback, useState } from 'react'
import { messageOf } from '../../shared/message-of.ts'

/** What a view asks the core to do: one thing at a time. */
export function useCommand() {
  const [busy, setBusy] = useState(false)
  const [refusal, setRefusal] = useState<string | null>(null)

  /** Answers whether it was done. Nothing is sent while another command is under way. */
  async function send(command: () => Promise<unknown>): Promise<boolean> {
    if (busy) return false
    setBusy(true)
    setRefusal(null)
    try {
      await command()
      return true
    } catch (failure) {
      setRefusal(messageOf(failure))
      return false
    } finally {
      setBusy(false)
    }
  }

  /** What was refused is no longer wanted. */
  const forget = useCallback(() => setRefusal(null), [])

  return { busy, refusal, send, forget }
}
