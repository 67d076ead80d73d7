import './window.css'
import './livery.css'
import { useCallback, useLayoutEffect, useReducer, useState } from 'react'
import { Chronicle } from '../actions-log/chronicle.tsx'
import { EndedAlert } from '../actions-log/ended-alert.tsx'
import { useEndedGames } from '../actions-log/ended-games.ts'
import { AccountNavigation } from '../developer/account-navigation.tsx'
import { buildWarning } from '../developer/build-digest.ts'
import { BuildWarningBanner } from '../developer/build-digest-banner.tsx'
import { CaptureDock, RecordingNotice } from '../developer/capture-dock.tsx'
import { DeveloperSettings } from '../developer/developer-settings.tsx'
import { DeveloperToolsTabs } from '../developer/developer-tools-tabs.tsx'
import { useRecording } from '../developer/recording-control.ts'
import { selectedAccountKey } from '../feeds/account-identity.ts'
import { useActionRuns } from '../feeds/journal-mirror.ts'
import { useLatest } from '../feeds/keyed.ts'
import { POLL_RETRY_MS } from '../feeds/poll.ts'
import { currentUiPreferences, effectiveHeraldry, saveUiPreferences, type UiPreferences } from '../feeds/preferences.ts'
import { type Client, useWorkspaceMirror } from '../feeds/workspace-mirror.ts'
import { FleetRail } from '../fleet/fleet-rail.tsx'
import { HERALDRY, liveryStyle } from '../look/heraldry.ts'
import { type Go, type Move, moved, START } from '../navigation/place.ts'
import { isDeveloperView } from '../navigation/window-views.ts'
import { BannerSettingsContext } from '../pieces/banner/area-banner.tsx'
import { loadBannerSettings } from '../pieces/banner/banner-settings.ts'
import { IconButton } from '../pieces/button.tsx'
import { AlertBanner } from '../pieces/message.tsx'
import { ClientPanel } from './client-panel.tsx'
import { FleetWorkspace } from './fleet-workspace.tsx'
import { useMiniMode } from './mini-mode-switch.ts'
import { NoClientsState } from './no-clients-state.tsx'
import { choosePane } from './pane/choose-pane.tsx'
import { TopRow } from './top-row.tsx'

/** The whole window. What is true of all of it is kept here. */
export function App() {
  const { workspace, bridgeError } = useWorkspaceMirror()
  const journal = useActionRuns()
  const endedGames = useEndedGames(workspace?.clients)
  const recording = useRecording(workspace?.recording ?? null)
  const miniMode = useMiniMode()
  const mini = miniMode.active
  const [banners, setBanners] = useState(loadBannerSettings)
  const [chronicleOpen, openChronicle] = useState(false)
  const [preferences, setPreferences] = useState(currentUiPreferences)
  const [place, move] = useReducer(moved, START)
  const { view, editor } = place
  const client = useChosenClient(workspace?.clients, place.pid, move)
  const heraldry = effectiveHeraldry(preferences, client?.identity?.accountId ?? null)
  useRootLook(preferences)

  const latestMode = useLatest(miniMode)
  const go = useCallback(
    async (next: Move) => {
      const mode = latestMode.current
      // The strip has no room for an editor.
      if (next.to === 'account-settings' && (mode.switching || (mode.active && !(await mode.toggle())))) return
      move(next)
    },
    [latestMode],
  )

  function onPreferences(next: UiPreferences) {
    saveUiPreferences(next)
    setPreferences(next)
  }

  const demo = workspace?.mode === 'demo'
  const { developerTools } = window.api
  const developing = isDeveloperView(view)
  const warning = buildWarning(workspace?.clients ?? [], client, view === 'observation')

  return (
    <div
      className="window"
      data-mini={mini || undefined}
      data-surface={heraldry === 'keep' ? undefined : HERALDRY[heraldry].surface}
      style={liveryStyle(heraldry)}
    >
      <TopRow demo={demo} miniMode={miniMode}>
        {developerTools && !mini && <AccountNavigation view={view} go={go} />}
      </TopRow>
      {miniMode.error && <AlertBanner tone="error">Window mode unavailable — {miniMode.error}</AlertBanner>}
      {bridgeError && (
        <AlertBanner>
          workspace bridge unavailable — retrying every {POLL_RETRY_MS / 1000}s ({bridgeError})
        </AlertBanner>
      )}
      {workspace?.scanError && <AlertBanner tone="error">{workspace.scanError}</AlertBanner>}
      {mini && <EndedAlert {...endedGames} />}
      {warning && <BuildWarningBanner warning={warning} mini={mini} go={go} />}
      <BannerSettingsContext value={banners}>
        <FleetWorkspace
          mini={mini}
          view={view}
          heraldry={heraldry}
          accountKey={selectedAccountKey(client)}
          accountLabel={client?.name ?? 'No account selected'}
          overviewRequest={place.overviewRequest}
          onBackToRunOrder={() => go({ to: 'view', view: 'run' })}
          rightPane={choosePane(editor, {
            client,
            clients: workspace?.clients ?? [],
            demo,
            journal,
            view,
            preferences,
            onPreferences,
            go,
          })}
          rail={
            <FleetRail
              workspace={workspace}
              journal={journal}
              selectedPid={place.pid}
              preferences={preferences}
              mini={mini}
              go={go}
            />
          }
        >
          {view === 'developer-settings' ? (
            <DeveloperSettings heraldry={heraldry} banners={banners} onBanners={setBanners} go={go} />
          ) : client ? (
            <ClientPanel
              key={selectedAccountKey(client)}
              client={client}
              demo={demo}
              journal={journal}
              view={view}
              editedArea={editor?.kind === 'area' ? editor.area : null}
              go={go}
            />
          ) : (
            <div className="client-panel scrolls">
              {developing && <DeveloperToolsTabs view={view} go={go} />}
              <NoClientsState waiting={!workspace} />
            </div>
          )}
        </FleetWorkspace>
      </BannerSettingsContext>
      {developerTools && <CaptureDock client={client} recording={recording} demo={demo} hidden={mini || !developing} />}
      {!mini && !developing && <RecordingNotice recording={recording} go={go} />}
      {!mini && (
        <Chronicle
          client={client}
          {...endedGames}
          journal={journal}
          expanded={chronicleOpen}
          onExpand={openChronicle}
          go={go}
          leadingControl={<SettingsButton open={editor?.kind === 'workspace-settings'} go={go} />}
        />
      )}
    </div>
  )
}

function SettingsButton({ open, go }: { open: boolean; go: Go }) {
  return (
    <IconButton
      icon="cog"
      label="Settings"
      aria-expanded={open}
      aria-controls="workspace-settings"
      onClick={event => go(open ? { to: 'close' } : { to: 'workspace-settings', opener: event.currentTarget })}
    />
  )
}

/** The operator’s choice, as long as the client is there; else the first one. */
function useChosenClient(clients: Client[] | undefined, pid: number | null, move: (move: Move) => void): Client | null {
  const chosen = clients?.find(client => client.pid === pid) ?? clients?.[0] ?? null
  if (chosen?.pid !== (pid ?? undefined)) move({ to: 'next-client', pid: chosen?.pid ?? null })
  return chosen
}

/** The style sheets follow these marks on the root element. */
function useRootLook({ palette, reducedMotion }: UiPreferences): void {
  useLayoutEffect(() => {
    const { dataset } = document.documentElement
    dataset.palette = palette
    dataset.reducedMotion = String(reducedMotion)
  }, [palette, reducedMotion])
}
