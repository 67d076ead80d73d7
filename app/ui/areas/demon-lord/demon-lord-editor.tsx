import { DEMON_LORD_RESET_WINDOW } from '../../../shared/demon-lord-period.ts'
import { resource } from '../../../shared/resources.ts'
import { okSnapshot, resourceAmount } from '../../../shared/snapshot/reading.ts'
import type { SnapshotEnvelope } from '../../../shared/snapshot/snapshot.ts'
import { useTimed } from '../../feeds/window-clock.ts'
import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { AreaResourceItem } from '../../pieces/editor/area-editor.tsx'
import { FramedEditor } from '../framed-editor.tsx'
import { SaveStatus } from '../save-status.tsx'
import { DemonLordHistory } from './demon-lord-history.tsx'
import { useDemonLordPolicy } from './demon-lord-policy.ts'
import { DemonLordSettings } from './demon-lord-settings.tsx'
import { demonLordNextKeyCountdown, demonLordResetCountdown } from './key-words.ts'
import { LowDamageHold, useLowDamageHold } from './low-damage-hold.tsx'
import { RareTeam } from './rare-team.tsx'

export function DemonLordEditor(props: EditorPanelProps) {
  const { client, demo, journal } = props
  const policy = useDemonLordPolicy(client)
  const { hold: low, error } = useLowDamageHold(client)
  // Where keys add up, a low one holds nothing.
  const hold = policy.isReady && policy.shown.useCumulativeDamage ? null : low
  return (
    <FramedEditor
      {...props}
      area="Demon Lord"
      resourceStrip={<Keys snapshot={okSnapshot(client.result)} />}
      status={
        <SaveStatus
          policy={policy}
          accountId={client.identity?.accountId}
          readFailure="Policy storage error."
          saveFailure="Last save failed — edit any setting to retry."
          invalid="Check the policy. List each difficulty once."
        />
      }
      notice={(hold || error !== null) && <LowDamageHold client={client} demo={demo} hold={hold} error={error} />}
      keepPanelsMounted={false}
      tabs={[
        {
          id: 'settings',
          label: 'Settings',
          content: <DemonLordSettings client={client} policy={policy} hold={hold} />,
        },
        { id: 'team', label: 'Team', content: <RareTeam client={client} policy={policy} /> },
        { id: 'history', label: 'History', content: <DemonLordHistory client={client} runs={journal.runs} /> },
      ]}
    />
  )
}

function Keys({ snapshot }: { snapshot: SnapshotEnvelope | null }) {
  const nextKey = useTimed(now => demonLordNextKeyCountdown(snapshot, now))
  const reset = useTimed(now => demonLordResetCountdown(snapshot, now))
  return (
    <>
      <AreaResourceItem
        iconSrc="./resources/AllianceBossKey.png"
        label="Demon Lord keys"
        value={resourceAmount(snapshot?.state.Account, resource.demonLordKey)}
      />
      <AreaResourceItem label="Next key" value={nextKey} />
      <AreaResourceItem
        label="Demon Lord Reset"
        value={reset}
        title={`Daily reset window ${DEMON_LORD_RESET_WINDOW}`}
      />
    </>
  )
}
