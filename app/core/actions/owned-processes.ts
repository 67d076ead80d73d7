import type { EngineProcess } from '../engine/engine-process.ts'

/** A process of the engine that is still to end, and for whom it worked. */
interface ChildOwner {
  pid: number
  /** Null for an idle host whose account was never known. */
  accountId: number | null
  /** Null for an idle host. */
  runId: string | null
}

/**
 * The engine processes that may still change a game: one-shot ones, and hosts that were sent away. Each counts until it
 * is gone, whatever became of its run, so that no new command ever meets an old one.
 */
export class OwnedProcesses {
  readonly #owners = new Map<EngineProcess, ChildOwner>()

  get count(): number {
    return this.#owners.size
  }

  add(process: EngineProcess, owner: ChildOwner): void {
    this.#owners.set(process, owner)
  }

  /** False when it was none of these. */
  remove(process: EngineProcess): boolean {
    return this.#owners.delete(process)
  }

  /** Those of the game client and those of the account. */
  of(pid: number, accountId: number | null = null): ChildOwner[] {
    return [...this.#owners.values()].filter(owner => isOf(owner, pid, accountId)).map(owner => ({ ...owner }))
  }

  kill(pid: number, accountId: number): void {
    for (const [process, owner] of this.#owners) if (isOf(owner, pid, accountId)) process.kill()
  }

  killAll(): void {
    for (const process of this.#owners.keys()) process.kill()
  }
}

function isOf(owner: ChildOwner, pid: number, accountId: number | null): boolean {
  return owner.pid === pid || (accountId !== null && owner.accountId === accountId)
}
