import './classic-arena.css'
import type { ReactNode } from 'react'
import { resource } from '../../../shared/resources.ts'
import { accountOf } from '../../../shared/snapshot/reading.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { Button } from '../../pieces/button.tsx'
import { AreaResourceItem } from '../../pieces/editor/area-editor.tsx'
import { EditorUnavailableNotice, Note, Refusal, StatusLine } from '../../pieces/message.tsx'
import { formatCount } from '../../words/figures.ts'
import { readArenaInboxRefills } from '../arena/inbox-refill-read.ts'
import { ArenaInboxRefillTiles } from '../arena/inbox-refills.tsx'
import { useQuestTeams } from '../arena/quest-teams.ts'
import { FirstStep } from '../first-step.tsx'
import { FramedEditor } from '../framed-editor.tsx'
import { SaveStatus } from '../save-status.tsx'
import { useClassicArenaPolicy } from './classic-arena-policy.ts'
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
      {!client.identity && (
        <EditorUnavailableNotice title="Account not read" detail={client.error?.message ?? WAITING} />
      )}
      {policy.isSaved !== undefined && (
        <FirstStep
          isDone={policy.isSaved}
          action={
            <Button
              kind="main"
              // Unlike a disabled one it keeps the focus.
              aria-disabled={policy.isSaved}
              busy={policy.progress === 'saving'}
              onClick={() => policy.edit({})}
            >
              Save these rules
            </Button>
          }
        >
          Classic Arena plays once rules are saved for this account. Any change below saves them, too.
        </FirstStep>
      )}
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

const WAITING = 'Waiting for account identity and balances before loading or saving Classic Arena policy.'

/** How the last change is getting on. */
function Progress({ client: { identity }, policy }: ClassicPanelProps) {
  if (!identity) return <StatusLine>Account identity not read — policy editing unavailable.</StatusLine>
  const isUnread = policy.loadError !== null
  const idle = policy.isSaved === false ? 'These rules are not saved yet.' : 'Changes save automatically.'
  return (
    <SaveStatus
      policy={policy}
      accountId={identity.accountId}
      loading="Loading account settings…"
      words={{
        idle: isUnread ? 'Settings not read — editing unavailable.' : idle,
        saved: 'All changes saved.',
        error: 'Last save failed — edit any setting to retry.',
      }}
      readFailure="Classic Arena:"
      saveFailure="Classic Arena:"
    />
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
