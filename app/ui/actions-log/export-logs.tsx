import { type ReactNode, useState } from 'react'
import { useCommand } from '../feeds/command.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import { Button } from '../pieces/button.tsx'
import { AlertBanner, Note, StatusLine } from '../pieces/message.tsx'

/** Saves the account’s log to a file that the operator chooses. */
export function ExportLogs({ client, children }: { client: Client; children: ReactNode }) {
  const { pid, sessionId, identity } = client
  const { busy, refusal, send } = useCommand()
  const [saved, setSaved] = useState<string | null>(null)

  function exportLogs() {
    setSaved(null)
    void send(async () => setSaved(await window.api.exportActionLog(pid, sessionId, identity?.accountId ?? null)))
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
      {refusal && <AlertBanner tone="error">{refusal}</AlertBanner>}
    </>
  )
}
