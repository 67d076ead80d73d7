import type { ActionRun } from '../../shared/action-runs.ts'
import type { ActionName } from '../../shared/actions.ts'
import type { CodedMessage } from '../../shared/observation.ts'
import type { After } from '../engine/after.ts'
import type { ObservationStore } from '../observation/observation.ts'

/** The engine could not get hold of a game client, which is left alone for a moment. */
interface ChannelBlock {
  accountId: number
  sessionId: string
  action: ActionName
  error: CodedMessage
}

const CHANNEL_RECHECK_MS = 15_000

interface ChannelBlocksOptions {
  store: ObservationStore
  after: After
  wake(accountId: number, pid: number): void
}

export class ChannelBlocks {
  readonly #options: ChannelBlocksOptions
  readonly #blocks = new Map<number, ChannelBlock & { cancel: () => void }>()

  constructor(options: ChannelBlocksOptions) {
    this.#options = options
  }

  /** Counts only for the session in which the client was refused. */
  of(pid: number, sessionId: string): ChannelBlock | null {
    const block = this.#blocks.get(pid)
    if (block?.sessionId !== sessionId) return null
    const { cancel, ...facts } = block
    return facts
  }

  defer({ pid, accountId, sessionId, action }: ActionRun, error: CodedMessage): void {
    const { store, after, wake } = this.#options
    this.#blocks.get(pid)?.cancel()
    const cancel = after(CHANNEL_RECHECK_MS, () => {
      this.#blocks.delete(pid)
      if (store.clients.get(pid)?.sessionId === sessionId) wake(accountId, pid)
    })
    this.#blocks.set(pid, { accountId, sessionId, action, error, cancel })
  }

  /** Those of one account, or all. */
  forget(accountId: number | null): void {
    for (const [pid, block] of this.#blocks) {
      if (accountId !== null && block.accountId !== accountId) continue
      block.cancel()
      this.#blocks.delete(pid)
    }
  }
}
