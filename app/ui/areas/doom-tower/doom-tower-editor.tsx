import { resource } from '../../../shared/resources.ts'
import { type DoomTowerPolicy, doomTowerDefaults, doomTowerPolicy } from '../../../shared/settings/doom-tower.ts'
import { fits } from '../../../shared/shape.ts'
import type { DoomTowerState } from '../../../shared/snapshot/doom-tower.ts'
import { accountOf, resourceAmount } from '../../../shared/snapshot/reading.ts'
import { accountSource } from '../../feeds/account-identity.ts'
import { useAutosavedPolicy } from '../../feeds/autosaved-policy.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { clientFault } from '../../fleet/client-fault.ts'
import type { EditorPanelProps } from '../../navigation/panel-props.ts'
import { AreaResourceItem } from '../../pieces/editor/area-editor.tsx'
import { EditorUnavailableNotice, Note } from '../../pieces/message.tsx'
import { useChampions } from '../champions.ts'
import { FramedEditor } from '../framed-editor.tsx'
import { SaveStatus } from '../save-status.tsx'
import { GoldKeys } from './gold-keys.tsx'
import { useRotationChange } from './rotation-change.ts'
import { SilverKeys } from './silver-keys.tsx'
import { planTower, type TowerPlan } from './tower-plan.ts'

/** What both tabs show and change */
export interface TowerTabProps {
  policy: DoomTowerPolicy
  edit: (patch: Partial<DoomTowerPolicy>) => void
  isReady: boolean
  tower: DoomTowerState | null
  /** Null while the tower is not read */
  plan: TowerPlan | null
  champions: ReturnType<typeof useChampions>
}

export function DoomTowerEditor(props: EditorPanelProps) {
  const { client } = props
  const { getDoomTowerPolicy: load, saveDoomTowerPolicy: save } = window.api
  const edits = useAutosavedPolicy({
    ...accountSource(client),
    policy: 'doom-tower',
    load,
    editable: policy => policy,
    save: (accountId, _, changes) => save(accountId, changes),
    isValid: policy => fits(doomTowerPolicy, policy),
  })
  const isReady = edits.edited !== null
  const policy = edits.edited ?? doomTowerDefaults
  const tower = accountOf(client.result)?.DoomTower ?? null
  const readable = tower?.Error === null ? tower : null
  const plan = readable && planTower(readable, (isReady && policy.silverTargets) || [])
  const tab = { policy, edit: edits.edit, isReady, tower, plan, champions: useChampions() }
  const rotation = useRotationChange(readable)

  const notices = (
    <>
      {!client.identity && (
        <EditorUnavailableNotice
          title="Account not read"
          detail={
            clientFault(client) ??
            'Waiting for account identity and balances before loading or saving Doom Tower policy.'
          }
        />
      )}
      {rotation && (
        <Note>
          Rotation changed ({rotation.from} → {rotation.to}): the previous schedule’s completion is invalidated for
          scheduling. History is not erased — the game’s own tower records keep it — and the readout above is re-derived
          against the new rotation.
        </Note>
      )}
    </>
  )
  return (
    <FramedEditor
      {...props}
      area="Doom Tower"
      resourceStrip={<Keys client={client} />}
      status={
        <SaveStatus
          policy={edits}
          accountId={client.identity?.accountId}
          invalid="Check the policy: the difficulty order lists Normal and Hard once each · silver targets are one to three positive boss-type IDs."
        />
      }
      tabs={[
        {
          id: 'gold-keys',
          label: 'Gold Keys',
          content: (
            <>
              {notices}
              <GoldKeys {...tab} />
            </>
          ),
        },
        {
          id: 'silver-keys',
          label: 'Silver Keys',
          content: (
            <>
              {notices}
              <SilverKeys {...tab} />
            </>
          ),
        },
      ]}
    />
  )
}

function Keys({ client }: { client: Client }) {
  const account = accountOf(client.result)
  const gold = resourceAmount(account, resource.doomTowerGoldKey)
  const silver = resourceAmount(account, resource.doomTowerSilverKey)
  const unread = account
    ? 'Doom Tower key counts are not read in the current snapshot.'
    : (clientFault(client) ?? 'Account identity and Doom Tower key balances are not read.')
  return (
    <>
      <AreaResourceItem
        iconSrc="./resources/DoomTowerGoldKey.png"
        label="Gold keys"
        value={gold}
        title={
          gold === null
            ? unread
            : `Observed gold-key stock for ${client.name} (resource 700) — progression spends the available keys`
        }
      />
      <AreaResourceItem
        iconSrc="./resources/DoomTowerSilverKey.png"
        label="Silver keys"
        tone="amber"
        value={silver}
        title={
          silver === null
            ? unread
            : `Observed silver-key stock for ${client.name} (resource 701) — boss repeats and secret rooms spend the available keys`
        }
      />
    </>
  )
}
