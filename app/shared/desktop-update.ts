export interface DesktopUpdateStatus {
  version: string
  /** Automatic checks are on; always false while updates are unavailable. */
  automatic: boolean
  phase: 'unavailable' | 'idle' | 'checking' | 'current' | 'available' | 'downloading' | 'installing' | 'error'
  updateVersion: string | null
  /** Download progress in percent. */
  progress: number | null
  error: string | null
}
