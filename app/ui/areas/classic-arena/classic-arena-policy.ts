import {
  type ClassicArenaPolicy,
  classicArenaDefaults,
  classicArenaPolicy,
} from '../../../shared/settings/classic-arena.ts'
import { fits } from '../../../shared/shape.ts'
import { accountSource } from '../../feeds/account-identity.ts'
import { useAutosavedPolicy } from '../../feeds/autosaved-policy.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'

/** `isSaved`: the account has rules of its own. Without any the routine does not fight for it. */
type EditedRules = ClassicArenaPolicy & { isSaved: boolean }

export type ClassicArenaPolicyEdits = ReturnType<typeof useClassicArenaPolicy>

export function useClassicArenaPolicy(client: Client) {
  const { getClassicArenaSettings: load, saveClassicArenaSettings } = window.api
  const record = useAutosavedPolicy({
    ...accountSource(client),
    policy: 'classic-arena',
    load,
    editable: editedRules,
    async save(accountId, { isSaved: _, ...rules }) {
      await saveClassicArenaSettings(accountId, rules)
      return load(accountId)
    },
    isValid: ({ isSaved: _, ...rules }) => fits(classicArenaPolicy, rules),
  })
  return {
    ...record,
    rules: record.edited ?? editedRules(null),
    isReady: record.edited !== null,
    /** Absent until that is known */
    isSaved: record.stored?.isSaved,
    /** Gives an account its first rules also when nothing else of them changes. */
    edit: (patch: Partial<ClassicArenaPolicy>) => record.edit({ ...patch, isSaved: true }),
  }
}

function editedRules(saved: ClassicArenaPolicy | null): EditedRules {
  return { ...(saved ?? classicArenaDefaults), isSaved: saved !== null }
}
