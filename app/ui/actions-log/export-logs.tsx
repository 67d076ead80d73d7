import { type ReactNode, useState } from 'react'
import { messageOf } from '../../shared/message-of.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import { Button } from '../pieces/button.tsx'
import { AlertBanner, Note, StatusLine } from '../pieces/message.tsx'

/** Saves the account’s log to a file that the operator chooses. */
export function ExportLogs({ client, children }: { client: Client; children: ReactNode }) {
  const { pid, sessionId, identity } = client
  const [busy, setBusy] = useState(false)
  const [saved, setSaved] = useState<string | null>(null)
  const [error, setError] = useState<string | null>(null)

  async function exportLogs() {
    setBusy(true)
    setSaved(null)
    setError(null)
    await window.api
      .exportActionLog(pid, sessionId, identity?.accountId ?? null)
      .then(setSaved, failure => setError(messageOf(failure)))
    setBusy(false)
  }

  return (
    <>
      <div className="log-tools">
        {children}
        <Button busy={busy} onClick={exportLogs}>
          {busy ? 'Exporting…' : 'Export logs'}
        </Button>
        <Note>Review the log before sharing. It can contain account details.</Note>
      </div>
      {saved && <StatusLine state="done">Saved {saved}.</StatusLine>}
      {error && <AlertBanner tone="error">{error}</AlertBanner>}
    </>
  )
}
