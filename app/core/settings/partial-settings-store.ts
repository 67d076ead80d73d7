import { fits, type Shape } from '../../shared/shape.ts'
import { type AccountFileRules, AccountJsonStore } from './account-json-store.ts'

interface PartialSettingsRules<T> extends AccountFileRules<T> {
  update: Shape<Partial<T>>
  /** What is said of any other value. */
  updateRefusal: string
}

/** Settings of which an update names only the members that change; the others stay as the account has them. */
export class PartialSettingsStore<T extends object> extends AccountJsonStore<T> {
  readonly #updateShape: Shape<Partial<T>>
  readonly #updateRefusal: string

  constructor(root: string, { update, updateRefusal, ...rules }: PartialSettingsRules<T>) {
    super(root, rules)
    this.#updateShape = update
    this.#updateRefusal = updateRefusal
  }

  update(accountId: number, update: unknown): T {
    if (!fits(this.#updateShape, update)) throw new Error(this.#updateRefusal)
    return this.save(accountId, { ...this.settings(accountId), ...update })
  }
}
