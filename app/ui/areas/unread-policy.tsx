import type { AccountPolicyState } from '../feeds/account-policy.ts'
import { Button } from '../pieces/button.tsx'
import { EditorFoot } from '../pieces/editor/area-editor.tsx'
import { AlertBanner, EmptyFamilyNote, Loading, Note } from '../pieces/message.tsx'

interface UnreadPolicyProps {
  policy: Pick<AccountPolicyState<object>, 'error' | 'reload'>
  /** Whether the account can be asked, and what to do first where it cannot */
  open?: boolean
  select?: string
  loading: string
}

/** Stands where the settings will be. */
export function UnreadPolicy({ policy: { error, reload }, open = true, select, loading }: UnreadPolicyProps) {
  if (!open) return <EmptyFamilyNote>{select}</EmptyFamilyNote>
  if (error === null) return <Loading>{loading}</Loading>
  return (
    <AlertBanner tone="error" action={<Button onClick={reload}>Reload settings</Button>}>
      {error}
    </AlertBanner>
  )
}

interface PolicyTroublesProps {
  /** Whether the account can be asked */
  open: boolean
  /** The core’s own sentence, and what stands before it */
  error: string | null
  failure?: string
}

/** Why settings that are shown cannot be changed now, or were not saved. */
export function PolicyTroubles({ open, error, failure }: PolicyTroublesProps) {
  return (
    <EditorFoot>
      {!open && <Note>Waiting for a fresh account read.</Note>}
      {error !== null && (
        <AlertBanner tone="error">
          {failure} {error}
        </AlertBanner>
      )}
    </EditorFoot>
  )
}
