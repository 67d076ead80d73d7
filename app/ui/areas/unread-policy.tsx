import { type AccountPolicyState, isOnlyCopy } from '../feeds/account-policy.ts'
import { Button } from '../pieces/button.tsx'
import { EditorFoot } from '../pieces/editor/area-editor.tsx'
import { AlertBanner, EmptyFamilyNote, Loading, Note } from '../pieces/message.tsx'

interface UnreadFileProps {
  file: string
  /** The core’s own sentence */
  error: string | null
}

/** What can be done about settings whose file is damaged. A file that is only held for a moment can be read again. */
export function UnreadFile({ file, error }: UnreadFileProps) {
  if (isOnlyCopy(error))
    return (
      <p>
        These settings are sound, but their copy for the engine can’t be renewed. If reading them again doesn’t help,
        move the copy away, and Corvane writes a new one:{' '}
        <code className="mono">{file.replace('.settings.', '.policy.')}</code> in Corvane’s data folder.
      </p>
    )
  return (
    <p>
      These settings can’t be read, and nothing resets them by itself. If reading them again doesn’t help, mend their
      file, or move it away to start with the defaults: <code className="mono">{file}</code> in Corvane’s data folder.
    </p>
  )
}

interface UnreadPolicyProps {
  policy: Pick<AccountPolicyState<object>, 'error' | 'reload' | 'file'>
  /** Whether the account can be asked, and what to do first where it cannot */
  open?: boolean
  select?: string
  loading: string
}

/** Stands where the settings will be. */
export function UnreadPolicy({ policy: { error, reload, file }, open = true, select, loading }: UnreadPolicyProps) {
  if (!open) return <EmptyFamilyNote>{select}</EmptyFamilyNote>
  if (error === null) return <Loading>{loading}</Loading>
  return (
    <AlertBanner tone="error" action={<Button onClick={reload}>Reload settings</Button>}>
      <UnreadFile file={file} error={error} />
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
