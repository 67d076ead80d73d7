import type { Api } from '../../shared/requests.ts'

declare global {
  interface Window {
    /** The page’s only way to the core. It is there before the first script runs. */
    readonly api: Api
  }
}
