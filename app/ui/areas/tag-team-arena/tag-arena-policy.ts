import { projectPolicy, tagArenaDefaults, tagArenaPolicy } from '../../../shared/settings/tag-arena.ts'
import { fits } from '../../../shared/shape.ts'
import { accountSource } from '../../feeds/account-identity.ts'
import { useAutosavedPolicy } from '../../feeds/autosaved-policy.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'

export type TagArenaPolicyEdits = ReturnType<typeof useTagArenaPolicy>

export function useTagArenaPolicy(client: Client) {
  const { getTagArenaSettings: load, saveTagArenaSettings: save } = window.api
  const record = useAutosavedPolicy({
    ...accountSource(client),
    policy: 'tag-arena',
    load,
    editable: projectPolicy,
    save,
    isValid: rules => fits(tagArenaPolicy, rules),
  })
  return { ...record, rules: record.edited ?? projectPolicy(tagArenaDefaults), isReady: record.edited !== null }
}
