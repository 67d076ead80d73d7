import { messageOf } from '../../../shared/message-of.ts'
import type { AccountIdentity } from '../../../shared/observation.ts'
import type { CopyApplyResult, CopyPreview, CopyRequest } from '../../../shared/settings-copy.ts'
import { Listenable } from '../../feeds/listenable.ts'

interface ReviewState {
  preview: CopyPreview | null
  error: string | null
  isBusy: boolean
}

/** One copy between two accounts: first its preview, then exactly that. Another choice is another review. */
export class CopyReview extends Listenable<ReviewState> {
  /** Absent until one is chosen */
  readonly #source: AccountIdentity | undefined
  readonly #destination: AccountIdentity
  readonly #request: CopyRequest

  constructor(source: AccountIdentity | undefined, destination: AccountIdentity, request: CopyRequest) {
    super({ preview: null, error: null, isBusy: false })
    this.#source = source
    this.#destination = destination
    this.#request = request
  }

  async review(): Promise<void> {
    if (!this.#source) return
    this.renew({ preview: null, error: null, isBusy: true })
    try {
      const preview = await window.api.previewClassicArenaCopy(this.#source, this.#destination, this.#request)
      this.renew({ preview, error: null, isBusy: false })
    } catch (failure) {
      this.renew({ preview: null, error: messageOf(failure), isBusy: false })
    }
  }

  /** Null when nothing was copied. */
  async apply(): Promise<CopyApplyResult | null> {
    const { preview, isBusy } = this.state
    if (!this.#source || !preview || isBusy) return null
    this.renew({ preview, error: null, isBusy: true })
    try {
      const result = await window.api.applyClassicArenaCopy(preview.token, this.#source, this.#destination)
      this.renew({ preview, error: result.error ?? null, isBusy: false })
      return result
    } catch (failure) {
      const error = messageOf(failure)
      // What was reviewed is no longer what would be copied.
      this.renew({ preview: error.includes('COPY_STALE') ? null : preview, error, isBusy: false })
      return null
    }
  }
}
