import { messageOf } from '../../shared/message-of.ts'
import type { Api } from '../../shared/requests.ts'

declare global {
  interface Window {
    /** The page’s only way to the core. It is there before the first script runs. */
    readonly api: Api
  }
}

/** The core does not offer the request. That is no fault: what it would tell counts as not read. */
export function isNotAvailable(failure: unknown): boolean {
  return messageOf(failure).startsWith('NOT_AVAILABLE:')
}
