/** `extended` tells each run in sentences, `diagnostic` shows what the engine printed. */
export type LogVerbosity = 'extended' | 'diagnostic'

const keyOf = (accountId: number) => `actions-log-verbosity:${accountId}`

export function readLogVerbosity(accountId: number | null): LogVerbosity {
  try {
    const stored = accountId === null ? null : localStorage.getItem(keyOf(accountId))
    return stored === 'diagnostic' ? 'diagnostic' : 'extended'
  } catch {
    return 'extended'
  }
}

/** What cannot be stored holds for as long as the log is open. */
export function saveLogVerbosity(accountId: number | null, verbosity: LogVerbosity): void {
  try {
    if (accountId !== null) localStorage.setItem(keyOf(accountId), verbosity)
  } catch {}
}
