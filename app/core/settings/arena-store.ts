import { type AccountFileRules, AccountJsonStore } from './account-json-store.ts'
import { EngineHistory, type HistoryRules } from './engine-history.ts'

const RECENT_ROWS = 50

/** Settings of an arena, beside which the engine keeps what it fought there. */
export class ArenaStore<T, Row extends { accountId: number }, None = T> extends AccountJsonStore<T, None> {
  readonly #history: EngineHistory<Row>

  constructor(root: string, { history, ...rules }: AccountFileRules<T, None> & { history: HistoryRules<Row> }) {
    super(root, rules)
    this.#history = new EngineHistory(root, history)
  }

  history(accountId: number): readonly Row[] {
    return this.#history.rows(accountId)
  }

  recentHistory(accountId: number): readonly Row[] {
    return this.history(accountId).slice(-RECENT_ROWS)
  }
}
