import { useSyncExternalStore } from 'react'

/** The same width as in `fleet-workspace.css` */
const narrow = matchMedia('(max-width: 1080px)')

/** Whether the right pane has no room beside the centre and lies over it. */
export function useNarrow(): boolean {
  return useSyncExternalStore(
    listener => {
      narrow.addEventListener('change', listener)
      return () => narrow.removeEventListener('change', listener)
    },
    () => narrow.matches,
  )
}
