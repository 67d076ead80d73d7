import { isAccountId } from './account-files.ts'
import type { AccountFileRules } from './account-json-store.ts'

export interface AreaRules {
  /** Opens the codes of the area's failures, such as "DOOM_TOWER". */
  area: string
  /** What `validate` says of a value that is no policy of the area. */
  refusal: string
  /** Whether a file may lack its account. */
  stamp: 'required' | 'optional'
}

/** How an area's policy file names its account, and the coded words for one that is damaged or another account's. */
export function areaRules({ area, refusal, stamp }: AreaRules) {
  return {
    unreadable: unreadablePolicy(area),
    stamp: {
      optional: stamp === 'optional',
      refusal: (owner, accountId) =>
        isAccountId(owner)
          ? `${area}_POLICY_IDENTITY_MISMATCH: the stored policy belongs to account ${owner}, not ${accountId}; nothing is inherited across accounts.`
          : refusal,
    },
  } satisfies Partial<AccountFileRules<unknown>>
}

export function unreadablePolicy(area: string) {
  return (cause: string, accountId: number) =>
    `${area}_POLICY_CORRUPT: the stored policy for account ${accountId} is unreadable (${cause}); it is never reset or silently replaced.`
}
