import type { PlainHandlers } from '../../shared/requests.ts'
import { LiveArenaRuntime } from './live-arena-runtime.ts'
import { LiveArenaSession } from './live-arena-session.ts'
import { SessionFiles } from './session-files.ts'

interface LiveArenaOptions {
  durablePath: (name: string) => string
  demo: boolean
  /** Runs only while the account is seen, and never goes back. */
  timeOf: (accountId: number) => number
}

/** Ranked matches of every account: what comes next in each, and how the last ones ended. Sample data has none. */
export function openLiveArena({ durablePath, demo, timeOf }: LiveArenaOptions) {
  const session = demo ? null : new LiveArenaSession(new SessionFiles(durablePath('live-arena-matches')))
  return {
    runtime: session && new LiveArenaRuntime(session, timeOf),
    requests: {
      getLiveArenaHistory(id) {
        if (!Number.isSafeInteger(id) || id < 1) throw new Error('Invalid Live Arena account ID.')
        return session?.recentHistory(id) ?? []
      },
    } satisfies PlainHandlers,
    stop() {},
  }
}
