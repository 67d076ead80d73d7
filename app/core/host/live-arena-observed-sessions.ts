const MAX_SESSIONS = 64

/** For which run of the game process an account's Live Arena holds were already reset: at most one run an account. */
export class LiveArenaObservedSessions {
  /** Oldest first. */
  readonly #startedUtc = new Map<number, string>()

  has(accountId: number, startedUtc: string): boolean {
    return this.#startedUtc.get(accountId) === startedUtc
  }

  remember(accountId: number, startedUtc: string): void {
    this.#startedUtc.delete(accountId)
    this.#startedUtc.set(accountId, startedUtc)
    for (const oldest of this.#startedUtc.keys()) {
      if (this.#startedUtc.size <= MAX_SESSIONS) return
      this.#startedUtc.delete(oldest)
    }
  }

  forget(accountId: number, startedUtc: string): void {
    if (this.has(accountId, startedUtc)) this.#startedUtc.delete(accountId)
  }
}
