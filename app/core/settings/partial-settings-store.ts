import { fits, type Shape } from '../../shared/shape.ts'
import { type AccountFileRules, AccountJsonStore } from './account-json-store.ts'

export interface PartialSettingsRules<T> extends AccountFileRules<T> {
  update: Shape<Partial<T>>
  /** What is said of a save that is no such update. */
  updateRefusal: string
}

/** Settings of which a save names only the members that change; the others stay as the account has them. */
export class PartialSettingsStore<T extends object> extends AccountJsonStore<T> {
  readonly #update: Shape<Partial<T>>
  readonly #updateRefusal: string

  constructor(root: string, { update, updateRefusal, ...rules }: PartialSettingsRules<T>) {
    super(root, rules)
    this.#update = update
    this.#updateRefusal = updateRefusal
  }

  override save(accountId: number, update: unknown): T {
    if (!fits(this.#update, update)) throw new Error(this.#updateRefusal)
    return super.save(accountId, { ...this.settings(accountId), ...update })
  }
}
