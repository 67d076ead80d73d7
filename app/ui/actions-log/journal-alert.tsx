import type { ActionRuns } from '../feeds/journal-mirror.ts'
import { POLL_RETRY_MS } from '../feeds/poll.ts'
import { AlertBanner } from '../pieces/message.tsx'

/** The runs on the screen may be old. */
export function JournalAlert({ journal: { bridgeError } }: { journal: ActionRuns }) {
  if (bridgeError === null) return null
  return (
    <AlertBanner>
      action journal unavailable — retrying every {POLL_RETRY_MS / 1000}s ({bridgeError})
    </AlertBanner>
  )
}
