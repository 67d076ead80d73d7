import { join } from 'node:path'
import { ParsedFile, type ParsedFileOptions } from '../files/file-cache.ts'

/** One parsed file for each account: "<accountId><suffix>" in a folder. */
export class AccountFiles<T> {
  readonly #folder: string
  readonly #suffix: string
  readonly #loaderOf: (path: string, accountId: number) => () => T
  readonly #options: ParsedFileOptions
  readonly #files = new Map<number, ParsedFile<T>>()

  constructor(
    folder: string,
    suffix: string,
    loaderOf: (path: string, accountId: number) => () => T,
    options: ParsedFileOptions = {},
  ) {
    this.#folder = folder
    this.#suffix = suffix
    this.#loaderOf = loaderOf
    this.#options = options
  }

  of(accountId: number): ParsedFile<T> {
    const known = this.#files.get(accountId)
    if (known) return known
    const path = join(this.#folder, accountKey(accountId) + this.#suffix)
    const file = new ParsedFile(path, this.#loaderOf(path, accountId), this.#options)
    this.#files.set(accountId, file)
    return file
  }
}

/** The account id as it stands in file names; nothing but a safe positive integer passes. */
export function accountKey(accountId: unknown): string {
  if (!isAccountId(accountId)) throw new Error('Invalid account ID.')
  return String(accountId)
}

export function isAccountId(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 1
}
