import { useState } from 'react'
import { Button } from '../button.tsx'
import { Dialog } from '../dialog.tsx'
import { ErrorBoundary } from '../error-boundary.tsx'
import { lazyUnit } from '../lazy-unit.tsx'
import { AlertBanner, EditorUnavailableNotice, EmptyFamilyNote, EmptyState, Loading, StatusLine } from '../message.tsx'
import { Popover } from '../popover.tsx'
import { StateBadge } from '../state.tsx'

export function Messages() {
  const [asking, setAsking] = useState(false)
  const close = () => setAsking(false)
  return (
    <div className="row">
      <div className="stack">
        <AlertBanner>workspace bridge unavailable — retrying every 1s (no reply)</AlertBanner>
        <AlertBanner tone="error">client scan: the process list could not be read</AlertBanner>
        <ErrorBoundary what="Resource history">
          <Faulty />
        </ErrorBoundary>
        <ErrorBoundary>
          <Unreachable />
        </ErrorBoundary>
        <Loading>Loading account settings…</Loading>
        <EmptyFamilyNote>No matching token refills in the inbox.</EmptyFamilyNote>
        <EditorUnavailableNotice title="Settings unavailable" detail="No account selected." />
        <StatusLine state="waiting">Saving…</StatusLine>
        <StatusLine state="done">All changes saved.</StatusLine>
        <StatusLine state="failed">Last save failed — edit any setting to retry.</StatusLine>
      </div>
      <EmptyState
        title="No Raid clients detected"
        steps={[
          'Launch one or more Raid: Shadow Legends clients and wait for the game window to come up.',
          'If a running client still does not appear, restart this app with administrator rights.',
          'Keep this window open: the scan re-runs continuously and tabs appear on their own.',
        ]}
        note="waiting for the first workspace mirror…"
      >
        <p>Tabs appear automatically when the client scan finds running clients.</p>
      </EmptyState>
      <div className="stack">
        <StateBadge state="waiting" popoverTarget="waits">
          Waiting for resources
        </StateBadge>
        <Popover id="waits" label="Status details for Ember">
          <b>Waiting for resources</b>
          <ul>
            <li>Doom Tower progression · no gold keys remain; waiting for the daily grant</li>
            <li>
              <b>Demon Lord</b>
              The last confirmed key missed its damage target. Review the damage in Demon Lord or stop and start the
              bot.
            </li>
          </ul>
        </Popover>
        <Button onClick={() => setAsking(true)}>Move Faction Wars up</Button>
        {asking && (
          <Dialog
            label="Faction Wars run order"
            onCancel={close}
            actions={
              <>
                <Button kind="quiet" onClick={close}>
                  Understood
                </Button>
                <Button data-first-focus onClick={close}>
                  Cancel
                </Button>
                <Button kind="main" onClick={close}>
                  Move Below
                </Button>
              </>
            }
          >
            To ensure that faction wars is run using the bonus crypt keys from advanced quests it is recommended to keep
            it below tag arena in the run order
          </Dialog>
        )}
      </div>
    </div>
  )
}

let faults = 0

/** Fails until it is tried again. In development React itself tries everything twice. */
function Faulty() {
  faults += 1
  if (faults < 5) throw new Error('Month totals are out of order.')
  return <p>Resource history</p>
}

const Unreachable = lazyUnit(async (): Promise<{ Unit: () => null }> => {
  throw new Error('offline')
}, 'Unit')
