import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeDurably } from '../files/durable-file.ts'
import { ParsedFiles } from '../files/file-cache.ts'

/** Where a store of per-account settings departs from the others. */
export interface AccountFileRules<T> {
  /** The account's file is "<accountId><suffix>". */
  suffix: '.settings.json' | '.json'
  /** What an account that never saved has. */
  defaults: () => T
  /** Turns the content of a file into the current record, earlier shapes included; throws in the store's own words. */
  accept: (stored: unknown, accountId: number) => T
  /** What stands in the file for a value, when that is not the value itself. */
  stamp?: (value: T, accountId: number) => unknown
  /** Words for a file that cannot be read or is no JSON, when the cause itself does not say enough. */
  unreadable?: (cause: string, accountId: number) => string
}

/**
 * One small JSON file for each account. Reading never creates, repairs or replaces a file; a damaged one fails for its
 * own account until it is mended. Values are frozen and shared inside the core.
 */
export class AccountJsonStore<T> {
  readonly root: string
  readonly #rules: AccountFileRules<T>
  readonly #files = new ParsedFiles<T>()

  constructor(root: string, rules: AccountFileRules<T>) {
    this.root = root
    this.#rules = rules
  }

  settings(accountId: number): T {
    return this.savedSettings(accountId) ?? this.#rules.defaults()
  }

  /** Null for an account that never saved. */
  savedSettings(accountId: number): T | null {
    return this.#files.read(this.settingsFile(accountId), file =>
      this.#rules.accept(this.#parse(file, accountId), accountId),
    )
  }

  /** Writes a value that the store has already checked, and answers it. */
  protected put(accountId: number, value: T): T {
    const file = this.settingsFile(accountId)
    this.#files.forget(file)
    writeDurably(file, JSON.stringify(this.#rules.stamp?.(value, accountId) ?? value))
    return this.#files.remember(file, value)
  }

  protected settingsFile(accountId: number): string {
    return join(this.root, `${accountKey(accountId)}${this.#rules.suffix}`)
  }

  #parse(file: string, accountId: number): unknown {
    try {
      return JSON.parse(readFileSync(file, 'utf8'))
    } catch (error) {
      const { unreadable } = this.#rules
      throw unreadable ? new Error(unreadable((error as Error).message, accountId)) : error
    }
  }
}

/** The account id as it stands in file names; nothing but a safe positive integer passes. */
export function accountKey(accountId: unknown): string {
  if (!Number.isSafeInteger(accountId) || (accountId as number) < 1) throw new Error('Invalid account ID.')
  return String(accountId)
}
