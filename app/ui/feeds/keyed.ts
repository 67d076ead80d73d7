import { useLayoutEffect, useRef, useState } from 'react'
import { keepEqual } from './keep-equal.ts'

/** Something that lives exactly as long as the key stays the same. */
export function useKeyed<T>(key: string, create: () => T): T {
  const [kept, setKept] = useState(() => ({ key, value: create() }))
  if (kept.key === key) return kept.value
  const next = { key, value: create() }
  setKept(next)
  return next.value
}

/** The value of the latest render, for functions that are called later. */
export function useLatest<T>(value: T): { readonly current: T } {
  const latest = useRef(value)
  useLayoutEffect(() => {
    latest.current = value
  })
  return latest
}

/** Something that is worked out with every render: the old object for as long as the new one says the same. */
export function useSteady<T>(fresh: T): T {
  const kept = useRef(fresh)
  const steady = keepEqual(kept.current, fresh)
  useLayoutEffect(() => {
    kept.current = steady
  })
  return steady
}

/** The value; while there is none, the last one that there was under the same key. */
export function useLast<T>(fresh: T | null, key = ''): T | null {
  const last = useKeyed(key, () => ({ current: fresh }))
  const value = fresh ?? last.current
  useLayoutEffect(() => {
    last.current = value
  })
  return value
}
