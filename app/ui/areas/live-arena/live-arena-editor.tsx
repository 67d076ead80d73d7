/*
 * Builds the Live Arena editor out of four tabs inside a common frame, with a strip of token
 * counts. The account's policy and the inbox reading are each obtained once here and handed down,
 * so the strip and the tabs work from the same values. The settings, team and refills tabs are
 * wrapped with the policy notice; the history tab needs no policy and goes without it. The team
 * setup is edited in a view of its own, reached through go.
 */
import './live-arena.css'
import type { ReactNode } from 'react'
import { resource } from '../../../shared/resources.ts'
import type { LiveArenaPolicy } from '../../../shared/settings/live-arena.ts'
import { accountOf } from '../../../shared/snapshot/reading.ts'
import { useLiveArenaPolicy } from '../../feeds/area-policies.ts'
import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { Actions, Button } from '../../pieces/button.tsx'
import { AreaResourceItem, EditorFoot } from '../../pieces/editor/area-editor.tsx'
import { Note } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { readArenaInboxRefills } from '../arena/inbox-refill-read.ts'
import { ArenaInboxRefillTiles } from '../arena/inbox-refills.tsx'
import { FramedEditor } from '../framed-editor.tsx'
import { FightLog } from './fight-log.tsx'
import { roleName, setupSummary } from './live-arena-words.ts'
import { LiveRefills } from './live-refills.tsx'
import { MatchAvailability } from './match-availability.tsx'
import { ClientObservation } from './observation.tsx'
import { PolicyNotice } from './policy-notice.tsx'

export function LiveArenaEditor(props: EditorPanelProps) {
  const { client, demo, go } = props
  const account = accountOf(client.result)
  // The policy belongs to an account, so the id is undefined until the client has an identity.
  const policy = useLiveArenaPolicy(client.identity?.accountId)
  // One reading serves both the tiles in the strip and the refills tab, which keeps them in
  // agreement.
  const inbox = readArenaInboxRefills(account?.ArenaInbox, resource.liveToken)
  const notice = <PolicyNotice client={client} policy={policy} />
  // With a policy loaded, the notice goes into the editor's foot, where it can report a refused
  // change beside the content. Without one it stands in the page itself and explains why the
  // fields are absent.
  const withNotice = (content: ReactNode) => (
    <>
      {policy.value ? <EditorFoot>{notice}</EditorFoot> : notice}
      {content}
    </>
  )
  return (
    <FramedEditor
      {...props}
      area="Live Arena"
      keepPanelsMounted={false}
      resourceStrip={
        <>
          <AreaResourceItem
            iconSrc="./resources/LiveArenaToken.png"
            label="Live Arena tokens"
            value={account?.LiveTokens ?? null}
          />
          <ArenaInboxRefillTiles read={inbox} />
        </>
      }
      tabs={[
        {
          id: 'settings',
          label: 'Settings',
          content: withNotice(
            <>
              <MatchAvailability client={client} />
              <ClientObservation client={client} demo={demo} policy={policy.value} />
            </>,
          ),
        },
        {
          id: 'team',
          label: 'Team',
          content: withNotice(
            <Setup policy={policy.value} onOpen={() => go({ to: 'view', view: 'live-arena-setup' })} />,
          ),
        },
        { id: 'refills', label: 'Refills', content: withNotice(<LiveRefills policy={policy} inbox={inbox} />) },
        { id: 'history', label: 'History', content: <FightLog client={client} /> },
      ]}
    />
  )
}

interface SetupProps {
  policy: LiveArenaPolicy | null
  onOpen: () => void
}

/**
 * The button doesn't depend on the policy, so the setup view can be opened while the policy is
 * still null; only the summary waits for it. Slots are listed in pick order, and a role id without
 * a matching role is shown as the id itself.
 */
function Setup({ policy, onOpen }: SetupProps) {
  return (
    <Section title="Champion Select Setup">
      {policy && (
        <>
          <Note>{setupSummary(policy)}</Note>
          <Note>Slots: {policy.slotRoles.map(role => roleName(policy, role)).join(' → ')}</Note>
        </>
      )}
      <Actions>
        <Button onClick={onOpen}>Open Champion Select Setup</Button>
      </Actions>
    </Section>
  )
}
