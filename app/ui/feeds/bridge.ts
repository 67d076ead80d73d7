import type { Api } from '../../shared/requests.ts'

declare global {
  interface Window {
    /** The page’s only way to the core. It is there before the first script runs. */
    readonly api: Api
  }
}

/** What went wrong, in the core’s own words. */
export function errorText(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure)
}

/** This build cannot answer the request. That is no fault: what it would tell counts as not read. */
export function isNotAvailable(failure: unknown): boolean {
  return errorText(failure).startsWith('NOT_AVAILABLE:')
}
