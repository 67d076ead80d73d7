import { isOnlyCopy } from '../feeds/account-policy.ts'
import type { AutosavedPolicy } from '../feeds/autosaved-policy.ts'
import { Button } from '../pieces/button.tsx'
import { EditorFoot } from '../pieces/editor/area-editor.tsx'
import { AlertBanner, StatusLine } from '../pieces/message.tsx'
import type { State } from '../pieces/state.tsx'
import { UnreadFile } from './unread-policy.tsx'

const STATES = { idle: undefined, saving: 'waiting', saved: 'done', error: 'failed', invalid: 'failed' } as const
const WORDS = { idle: '', saving: 'Saving…', saved: 'Saved', error: 'Not saved', invalid: 'Not saved' }

interface SaveStatusProps {
  policy: Pick<AutosavedPolicy<object>, 'edited' | 'progress' | 'error' | 'loadError' | 'reload' | 'file'>
  /** No account, nothing to load */
  accountId: number | undefined
  loading?: string
  words?: Partial<typeof WORDS>
  /** What stands before the core’s own sentence */
  readFailure?: string
  saveFailure?: string
  /** What is wrong with an edited copy that cannot be saved. */
  invalid?: string
}

/** How the last edit is getting on, for the head of an editor that saves by itself; at its foot, what went wrong. */
export function SaveStatus(props: SaveStatusProps) {
  const { policy, accountId, loading = 'Loading saved policy…', words } = props
  const { readFailure = 'Policy storage error:' } = props
  const { saveFailure = `Last save failed — edit any setting to retry. ${readFailure}`, invalid } = props
  const { edited, progress, error, loadError, reload, file } = policy
  const isLoading = accountId !== undefined && edited === null && loadError === null
  const state: State | undefined = isLoading ? undefined : STATES[progress]
  return (
    <>
      <StatusLine state={state}>{isLoading ? loading : { ...WORDS, ...words }[progress]}</StatusLine>
      <EditorFoot>
        {loadError !== null && (
          <AlertBanner tone="error" action={<Button onClick={reload}>Reload settings</Button>}>
            <UnreadFile file={file} error={loadError} />
            {readFailure} {loadError}
          </AlertBanner>
        )}
        {error !== null && (
          <AlertBanner tone="error">
            {isOnlyCopy(error) && <UnreadFile file={file} error={error} />}
            {saveFailure} {error}
          </AlertBanner>
        )}
        {progress === 'invalid' && invalid && <AlertBanner tone="error">{invalid}</AlertBanner>}
      </EditorFoot>
    </>
  )
}
