import type { AutosavedPolicy } from '../feeds/autosaved-policy.ts'
import { AlertBanner, StatusLine } from '../pieces/message.tsx'
import type { State } from '../pieces/state.tsx'

/** What an editor that saves by itself tells of its record */
type Progress = Pick<AutosavedPolicy<object>, 'edited' | 'progress' | 'error' | 'loadError'>

const STATES = { saving: 'waiting', saved: 'done', error: 'failed', invalid: 'failed' } as const satisfies Record<
  string,
  State
>

interface SaveStatusProps {
  policy: Progress
  /** No account, nothing to load */
  accountId: number | undefined
  loading?: string
  words?: Partial<typeof WORDS>
}

/** How the last edit is getting on, for the head of an editor that saves by itself. */
export function SaveStatus({ policy, accountId, loading = 'Loading saved policy…', words }: SaveStatusProps) {
  const { edited, progress, loadError } = policy
  const isLoading = accountId !== undefined && edited === null && loadError === null
  if (isLoading) return <StatusLine>{loading}</StatusLine>
  if (progress === 'idle') return <StatusLine />
  return <StatusLine state={STATES[progress]}>{{ ...WORDS, ...words }[progress]}</StatusLine>
}

const WORDS = { saving: 'Saving…', saved: 'Saved', error: 'Not saved', invalid: 'Not saved' }

interface SaveAlertsProps {
  policy: Progress
  /** What stands before the core’s own sentence */
  readFailure?: string
  saveFailure?: string
  /** What is wrong with the edited copy, which is not saved then. */
  invalid?: string | false
}

/** Why the settings of an editor that saves by itself could not be read or saved. */
export function SaveAlerts({
  policy: { error, loadError },
  readFailure = 'Policy storage error:',
  saveFailure = `Last save failed — edit any setting to retry. ${readFailure}`,
  invalid,
}: SaveAlertsProps) {
  return (
    <>
      {loadError !== null && (
        <AlertBanner tone="error">
          {readFailure} {loadError}
        </AlertBanner>
      )}
      {error !== null && (
        <AlertBanner tone="error">
          {saveFailure} {error}
        </AlertBanner>
      )}
      {invalid && <AlertBanner tone="error">{invalid}</AlertBanner>}
    </>
  )
}
