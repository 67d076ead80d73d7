import { startTransition, useEffect, useState } from 'react'
import { Poll } from './poll.ts'

interface Versioned<Value> {
  /** The last good one, which stays while the core cannot be read */
  value: Value
  bridgeError: string | null
}

/**
 * Follows what the core keeps under a version, so that only changes travel. `renew` answers with the old value itself
 * when nothing changed.
 */
export function useVersioned<Reply extends { version: number; more?: true }, Value>(
  first: Value,
  read: (sinceVersion: number | null) => Promise<Reply>,
  renew: (old: Value, reply: Reply) => Value,
): Versioned<Value> {
  const [value, setValue] = useState(first)
  const [bridgeError, setBridgeError] = useState<string | null>(null)
  useEffect(() => {
    let version: number | null = null
    let current = first
    const poll = new Poll({
      read: () => read(version),
      adopt(reply) {
        const next = renew(current, reply)
        version = reply.version
        if (reply.more) poll.readNow()
        setBridgeError(null)
        if (next === current) return
        current = next
        // Twenty clients may have changed: drawing them must not hold up a keystroke.
        startTransition(() => setValue(() => next))
      },
      fail: setBridgeError,
    })
    return () => poll.stop()
  }, [first, read, renew])
  return { value, bridgeError }
}
