import './classic-arena.css'
import type { ReactNode } from 'react'
import { resource } from '../../../shared/resources.ts'
import { accountOf } from '../../../shared/snapshot/reading.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { AreaResourceItem } from '../../pieces/editor/area-editor.tsx'
import { AlertBanner, EditorUnavailableNotice, Note, Refusal, StatusLine } from '../../pieces/message.tsx'
import type { State } from '../../pieces/state.tsx'
import { formatCount } from '../../words/figures.ts'
import { readArenaInboxRefills } from '../arena/inbox-refill-read.ts'
import { ArenaInboxRefillTiles } from '../arena/inbox-refills.tsx'
import { useQuestTeams } from '../arena/quest-teams.ts'
import { FramedEditor } from '../framed-editor.tsx'
import { type ClassicArenaPolicyEdits, useClassicArenaPolicy } from './classic-arena-policy.ts'
import { ClassicBattles } from './classic-battles.tsx'
import { ClassicOpponents, type ClassicPanelProps } from './classic-opponents.tsx'
import { ClassicRefills } from './classic-refills.tsx'
import { ClassicTeams } from './classic-teams.tsx'
import { CopySettings } from './copy-settings.tsx'

export function ClassicArenaEditor(props: EditorPanelProps) {
  const { client, clients } = props
  const policy = useClassicArenaPolicy(client)
  const inbox = readArenaInboxRefills(accountOf(client.result)?.ArenaInbox, resource.classicToken)
  const questTeams = useQuestTeams(client, 'classic-arena')
  const isSettled = policy.isReady && ['idle', 'saved'].includes(policy.progress)
  const settings = (content: ReactNode) => (
    <>
      <Troubles client={client} policy={policy} />
      {content}
      <NextRunNote client={client} policy={policy} />
    </>
  )
  return (
    <FramedEditor
      {...props}
      area="Classic Arena"
      ariaLabel="Classic Arena farming"
      keepPanelsMounted={false}
      headerActions={clients && <CopySettings client={client} clients={clients} disabled={!isSettled} />}
      status={<Progress client={client} policy={policy} />}
      resourceStrip={
        <>
          <Tokens client={client} />
          <ArenaInboxRefillTiles read={inbox} />
        </>
      }
      tabs={[
        {
          id: 'opponents',
          label: 'Opponents',
          content: settings(<ClassicOpponents client={client} policy={policy} />),
        },
        {
          id: 'team',
          label: 'Team',
          content: settings(<ClassicTeams client={client} policy={policy} saved={questTeams} />),
        },
        { id: 'refills', label: 'Refills', content: settings(<ClassicRefills policy={policy} inbox={inbox} />) },
        { id: 'history', label: 'History', content: <ClassicBattles client={client} /> },
      ]}
    />
  )
}

function Tokens({ client }: { client: Client }) {
  const account = accountOf(client.result)
  const tokens = account?.ClassicTokens ?? null
  const unread = account
    ? 'Classic Arena token count is not read in the current snapshot.'
    : (client.error?.message ?? 'Account identity and Classic Arena token balance are not read.')
  return (
    <AreaResourceItem
      iconSrc="./resources/Token.png"
      label="Classic tokens"
      value={tokens === null ? null : formatCount(tokens)}
      title={tokens === null ? unread : `Observed Classic Arena tokens for ${client.name}`}
    />
  )
}

/** How the last change is getting on. */
function Progress({ client, policy }: ClassicPanelProps) {
  const { isReady, progress, loadError } = policy
  if (!client.identity) return <StatusLine>Account identity not read — policy editing unavailable.</StatusLine>
  if (loadError !== null) return <StatusLine>Settings not read — editing unavailable.</StatusLine>
  if (!isReady) return <StatusLine>Loading account settings…</StatusLine>
  const [words, state] = PROGRESS[progress]
  return <StatusLine state={state}>{words}</StatusLine>
}

const PROGRESS: Record<ClassicArenaPolicyEdits['progress'], [words: string, state?: State]> = {
  idle: ['Changes save automatically.'],
  saving: ['Saving…', 'waiting'],
  saved: ['All changes saved.', 'done'],
  error: ['Last save failed — edit any setting to retry.', 'failed'],
  // The rest is said below the limits: a longer line would push them away from whoever types.
  invalid: ['Not saved', 'failed'],
}

function Troubles({ client, policy }: ClassicPanelProps) {
  const error = policy.loadError ?? policy.error
  const waiting = 'Waiting for account identity and balances before loading or saving Classic Arena policy.'
  return (
    <>
      {error !== null && <AlertBanner tone="error">Classic Arena: {error}</AlertBanner>}
      {!client.identity && (
        <EditorUnavailableNotice title="Account not read" detail={client.error?.message ?? waiting} />
      )}
    </>
  )
}

/** Below the settings, where what appears moves none of them. */
function NextRunNote({ client, policy }: ClassicPanelProps) {
  return policy.progress === 'invalid' ? (
    <Refusal>
      Fix invalid limits before saving.
      <br />
      Check the limits: power 1–2,147,483,647 · up to 256 unique champion IDs · skip duration 12/24/48/72 hours · battle
      limit 0–100 · additional refills 0–100.
    </Refusal>
  ) : (
    <Note>Applies on the next Classic Arena run for {client.name}.</Note>
  )
}
