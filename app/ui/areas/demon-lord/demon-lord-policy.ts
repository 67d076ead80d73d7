import { type DemonLordPolicy, demonLordDefaults, demonLordUpdate } from '../../../shared/settings/demon-lord.ts'
import { fits } from '../../../shared/shape.ts'
import { accountSource } from '../../feeds/account-identity.ts'
import { useAutosavedPolicy } from '../../feeds/autosaved-policy.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'

/** With null for no team, as it is sent */
type EditedPolicy = Omit<DemonLordPolicy, 'advancedRarePresetId'> & { advancedRarePresetId: number | null }

export type DemonLordEdits = ReturnType<typeof useDemonLordPolicy>

export function useDemonLordPolicy(client: Client) {
  const { getDemonLordPolicy: load, saveDemonLordPolicy: save } = window.api
  const policy = useAutosavedPolicy({
    ...accountSource(client),
    policy: 'demon-lord',
    load,
    editable: withTeam,
    save,
    isValid: edited => fits(demonLordUpdate, edited),
  })
  return { ...policy, shown: policy.edited ?? withTeam(demonLordDefaults), isReady: policy.edited !== null }
}

function withTeam(policy: DemonLordPolicy): EditedPolicy {
  return { ...policy, advancedRarePresetId: policy.advancedRarePresetId ?? null }
}
