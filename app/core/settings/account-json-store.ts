import { readFileSync } from 'node:fs'
import { messageOf } from '../../shared/message-of.ts'
import { isRecord } from '../../shared/shape.ts'
import { writePatiently } from '../files/durable-file.ts'
import { deepFreeze } from '../files/file-cache.ts'
import { AccountFiles } from './account-files.ts'

/** What is special about a store of per-account settings. */
export interface AccountFileRules<T, None = T> {
  /** The account's file is "<accountId><suffix>"; ".settings.json" unless the store says otherwise. */
  suffix?: string
  /** What an account that never saved has. */
  defaults: None
  /** Answers a value in its normal form, or fails in the store's own words. */
  validate: (value: unknown) => T
  /** Brings a stored record of an earlier version to today's members, which `validate` then judges. */
  migrate?: (stored: Record<string, unknown>) => unknown
  /** Present when the file names its account in a first member `accountId`. */
  stamp?: StampRule
  /** Words for a file that cannot be read or is no JSON, when the cause itself does not say enough. */
  unreadable?: (cause: string, accountId: number) => string
  /** Words around whatever makes a read fail. */
  unusable?: (cause: string, accountId: number) => string
}

interface StampRule {
  /** A file without a stamp belongs to the account that its name carries. */
  optional?: boolean
  /** Words for a file whose stamp is missing or names another account. */
  refusal: (owner: unknown, accountId: number) => string
}

/**
 * One small JSON file for each account. Reading never creates, repairs or replaces it; a damaged one fails for its own
 * account until it is mended. The one thing that a read may write is the engine's copy of the settings, in the stores
 * that keep one: the engine goes by the copy alone, so it has to be current whenever work starts from the settings.
 * Values are frozen and shared inside the core.
 */
export class AccountJsonStore<T, None = T> {
  readonly root: string
  readonly #rules: AccountFileRules<T, None>
  readonly #files: AccountFiles<T>

  constructor(root: string, rules: AccountFileRules<T, None>) {
    this.root = root
    this.#rules = { ...rules, defaults: deepFreeze(rules.defaults) }
    this.#files = new AccountFiles(root, rules.suffix ?? '.settings.json', (path, id) => () => this.#load(path, id))
  }

  file(accountId: number): string {
    return this.#files.of(accountId).path
  }

  settings(accountId: number): T | None {
    return this.read(accountId) ?? this.#rules.defaults
  }

  /** Null for an account that never saved. */
  read(accountId: number): T | null {
    const file = this.#files.of(accountId)
    try {
      return file.read() ?? null
    } catch (error) {
      const { unusable } = this.#rules
      throw unusable ? new Error(unusable(messageOf(error), accountId), { cause: error }) : error
    }
  }

  /**
   * Replaces whatever the account had, and answers what it has now. Of a damaged file the content stays beside it, as
   * "<file>.damaged".
   */
  save(accountId: number, value: unknown): T {
    const file = this.file(accountId)
    const { validate, stamp } = this.#rules
    const saved = deepFreeze(validate(value))
    if (this.#isDamaged(accountId)) writePatiently(`${file}.damaged`, readFileSync(file))
    writePatiently(file, JSON.stringify(stamp ? { accountId, ...saved } : saved))
    return saved
  }

  #isDamaged(accountId: number): boolean {
    try {
      this.#files.of(accountId).read()
      return false
    } catch {
      return true
    }
  }

  #load(path: string, accountId: number): T {
    const { validate, migrate } = this.#rules
    const stored = this.#parse(path, accountId)
    if (!isRecord(stored)) return validate(stored)
    const own = this.#unstamped(stored, accountId)
    return validate(migrate ? migrate(own) : own)
  }

  #parse(path: string, accountId: number): unknown {
    try {
      return JSON.parse(readFileSync(path, 'utf8'))
    } catch (error) {
      const { unreadable } = this.#rules
      throw unreadable ? new Error(unreadable(messageOf(error), accountId), { cause: error }) : error
    }
  }

  #unstamped(stored: Record<string, unknown>, accountId: number): Record<string, unknown> {
    const { stamp } = this.#rules
    if (!stamp) return stored
    const { accountId: owner, ...own } = stored
    const belongs = owner === accountId || (stamp.optional && owner === undefined)
    if (!belongs) throw new Error(stamp.refusal(owner, accountId))
    return own
  }
}
