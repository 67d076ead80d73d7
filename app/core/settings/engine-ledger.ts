import { readFileSync } from 'node:fs'
import { ticksAt } from '../../shared/tick-counts.ts'
import type { ParsedFileOptions } from '../files/file-cache.ts'
import { AccountFiles } from './account-files.ts'

/** The engine's time, kept in its decimal digits. */
export type TickCount = string

export function tickCountAt(instant: number): TickCount {
  return String(ticksAt(instant))
}

/**
 * A JSON file that the engine keeps for each account beside its settings, asked for one piece of evidence at a time.
 * `T` is the form that the engine writes; nobody has checked it, so a question compares before it trusts.
 */
export class EngineLedger<T> {
  readonly #files: AccountFiles<T>

  constructor(root: string, suffix: string, options: ParsedFileOptions = {}) {
    this.#files = new AccountFiles(
      root,
      suffix,
      path => () => parseWithTickCounts(readFileSync(path, 'utf8')) as T,
      options,
    )
  }

  /** Null also for a ledger that is absent, too large, damaged or of another form: that is no evidence of anything. */
  ask<A>(accountId: number, question: (ledger: T) => A): A | null {
    const file = this.#files.of(accountId)
    try {
      const ledger = file.read()
      return ledger === undefined ? null : question(ledger)
    } catch {
      return null
    }
  }
}

/** Reads JSON with its tick counts as text. A quote within a string is escaped, so only members can match. */
function parseWithTickCounts(json: string): unknown {
  return JSON.parse(json.replace(/("\w+":\s*)(\d{18})(?=\s*[,}])/g, '$1"$2"'))
}
