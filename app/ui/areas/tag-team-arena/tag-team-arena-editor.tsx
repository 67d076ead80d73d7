import './tag-team-arena.css'
import type { ReactNode } from 'react'
import { resource } from '../../../shared/resources.ts'
import { accountOf } from '../../../shared/snapshot/reading.ts'
import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { AreaResourceItem } from '../../pieces/editor/area-editor.tsx'
import { Refusal } from '../../pieces/message.tsx'
import { readArenaInboxRefills } from '../arena/inbox-refill-read.ts'
import { ArenaInboxRefillTiles } from '../arena/inbox-refills.tsx'
import { useQuestTeams } from '../arena/quest-teams.ts'
import { FramedEditor } from '../framed-editor.tsx'
import { SaveStatus } from '../save-status.tsx'
import { useTagArenaPolicy } from './tag-arena-policy.ts'
import { TagBattles } from './tag-battles.tsx'
import { TagOpponents } from './tag-opponents.tsx'
import { TagRefills } from './tag-refills.tsx'
import { TagTeams } from './tag-teams.tsx'

export function TagTeamArenaEditor(props: EditorPanelProps) {
  const { client } = props
  const account = accountOf(client.result)
  const policy = useTagArenaPolicy(client)
  const questTeams = useQuestTeams(client, 'tag-team-arena')
  const inbox = readArenaInboxRefills(account?.ArenaInbox, resource.tagToken)
  const settings = (content: ReactNode) => (
    <>
      {!client.identity && (
        <p className="unavailable" role="status">
          Account not read. Waiting for an account snapshot to load Tag Team Arena settings.
        </p>
      )}
      {content}
      {policy.progress === 'invalid' && (
        <Refusal>
          Finish the three-preset lineup or clear it. Check any edited opponent power, inbox refill and gem refill
          limits.
        </Refusal>
      )}
    </>
  )
  return (
    <FramedEditor
      {...props}
      area="Tag Team Arena"
      keepPanelsMounted={false}
      status={
        <SaveStatus
          policy={policy}
          accountId={client.identity?.accountId}
          readFailure="Policy storage error."
          saveFailure="Last save failed — edit any setting to retry."
        />
      }
      resourceStrip={
        <>
          <AreaResourceItem
            iconSrc="./resources/Arena3x3Token.png"
            label="Tag Arena tokens"
            value={account?.TagTokens ?? null}
          />
          <ArenaInboxRefillTiles read={inbox} />
        </>
      }
      tabs={[
        { id: 'opponents', label: 'Opponents', content: settings(<TagOpponents policy={policy} />) },
        { id: 'team', label: 'Team', content: settings(<TagTeams policy={policy} teams={questTeams} />) },
        { id: 'refills', label: 'Refills', content: settings(<TagRefills policy={policy} inbox={inbox} />) },
        { id: 'history', label: 'History', content: <TagBattles client={client} /> },
      ]}
    />
  )
}
