import type { AccountPolicyState } from '../feeds/account-policy.ts'
import { Button } from '../pieces/button.tsx'
import { AlertBanner, EmptyFamilyNote, Loading } from '../pieces/message.tsx'

interface UnreadPolicyProps {
  policy: Pick<AccountPolicyState<object>, 'error' | 'reload'>
  /** Whether the account can be asked */
  open: boolean
  /** What to do first */
  select: string
  loading: string
}

/** Stands where the settings will be. */
export function UnreadPolicy({ policy: { error, reload }, open, select, loading }: UnreadPolicyProps) {
  if (!open) return <EmptyFamilyNote>{select}</EmptyFamilyNote>
  if (error === null) return <Loading>{loading}</Loading>
  return (
    <AlertBanner tone="error" action={<Button onClick={reload}>Reload settings</Button>}>
      {error}
    </AlertBanner>
  )
}
