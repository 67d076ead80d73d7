import names from '../../app/shared/resource-names.json' with { type: 'json' }
import { resource } from '../../app/shared/resources.ts'
import type { ResourceBalance } from '../../app/shared/snapshot/snapshot.ts'
import { HOUR_MS, MINUTE_MS } from '../../app/shared/time.ts'
import type { Chance } from './chance.ts'

/** Every resource type that the game knows. */
const stockedTypes = Object.keys(names).map(Number)

export function balance(type: number, amount: number): ResourceBalance {
  return { ResourceTypeId: type, Name: nameOf(type), Amount: amount }
}

function nameOf(type: number): string | null {
  return (names as Record<string, string>)[type] ?? null
}

/** What comes back on its own, one by one, up to a cap. */
const growth: Record<number, { cap: number; every: number }> = {
  [resource.energy]: { cap: 130, every: 3 * MINUTE_MS },
  [resource.classicToken]: { cap: 10, every: HOUR_MS },
  [resource.tagToken]: { cap: 10, every: HOUR_MS },
  [resource.liveToken]: { cap: 5, every: 3 * HOUR_MS },
  [resource.demonLordKey]: { cap: 2, every: 6 * HOUR_MS },
}

/** Coins and gold of the Grim Forest, which its vendor takes at once. */
export const VENDOR_CURRENCIES = [10_101, 10_102, 10_201, 10_202]

/** What an account holds that has been played for years; keys are few, and what grows is on its way. */
export function fillStock(stock: Stock, chance: Chance, now: number): void {
  for (const type of stockedTypes) {
    const isKey = /Key|Ticket/.test(nameOf(type) ?? '')
    const most = growth[type] ? growth[type].cap - 1 : isKey ? 3 : 400
    stock.set(type, chance.between(0, most), now)
  }
  // Refills lift it far above what comes back by itself.
  stock.set(resource.energy, chance.between(300, 1500), now)
  stock.set(resource.silver, chance.between(2_000_000, 40_000_000), now)
  stock.set(resource.gem, chance.between(50, 3000), now)
  stock.set(resource.battleTicket, chance.between(200, 20_000), now)
  for (const currency of VENDOR_CURRENCIES) stock.set(currency, 0, now)
}

/** Everything of an account that is counted, by resource type. */
export class Stock {
  /** All that was ever paid, by resource type. */
  readonly spent: Record<number, number> = {}
  readonly #amounts = new Map<number, number>()
  /** When the next one of a growing resource arrives; absent at its cap. */
  readonly #nextAt = new Map<number, number>()

  copy(): Stock {
    const copy = new Stock()
    for (const [type, amount] of this.#amounts) copy.#amounts.set(type, amount)
    for (const [type, nextAt] of this.#nextAt) copy.#nextAt.set(type, nextAt)
    Object.assign(copy.spent, this.spent)
    return copy
  }

  /** Gains and pays what a copy has gained and paid since `before`. */
  catchUp(before: Stock, copy: Stock, now: number): void {
    for (const [type, amount] of copy.#amounts) {
      const change = amount - before.amount(type)
      if (change !== 0) this.set(type, Math.max(0, this.amount(type) + change), now)
    }
    for (const type of Object.keys(copy.spent).map(Number))
      this.spent[type] = (this.spent[type] ?? 0) + (copy.spent[type] ?? 0) - (before.spent[type] ?? 0)
  }

  /** Pays what a copy has paid since `before`, and gains nothing. */
  payLike(before: Stock, copy: Stock, now: number): void {
    for (const type of Object.keys(copy.spent).map(Number)) {
      const paid = (copy.spent[type] ?? 0) - (before.spent[type] ?? 0)
      if (paid > 0) this.spend(type, Math.min(paid, this.amount(type)), now)
    }
  }

  toJSON(): Record<string, number> {
    return Object.fromEntries(this.#amounts)
  }

  amount(type: number): number {
    return this.#amounts.get(type) ?? 0
  }

  nextAt(type: number): number | null {
    return this.#nextAt.get(type) ?? null
  }

  /** Every resource that the account ever had, by ascending type. */
  entries(): [type: number, amount: number][] {
    return [...this.#amounts].sort(([a], [b]) => a - b)
  }

  set(type: number, amount: number, now: number): void {
    this.#amounts.set(type, amount)
    const grows = growth[type]
    if (!grows) return
    if (amount >= grows.cap) this.#nextAt.delete(type)
    else if (!this.#nextAt.has(type)) this.#nextAt.set(type, now + grows.every)
  }

  gain(type: number, amount: number, now: number): void {
    this.set(type, this.amount(type) + amount, now)
  }

  /** Whether there was enough; otherwise nothing is spent. */
  spend(type: number, amount: number, now: number): boolean {
    if (this.amount(type) < amount) return false
    this.spent[type] = (this.spent[type] ?? 0) + amount
    this.set(type, this.amount(type) - amount, now)
    return true
  }

  growUntil(now: number): void {
    for (const [type, nextAt] of this.#nextAt) {
      const { cap, every } = growth[type] as { cap: number; every: number }
      const arrived = Math.min(cap - this.amount(type), Math.floor((now - nextAt) / every) + 1)
      if (arrived <= 0) continue
      this.#nextAt.set(type, nextAt + arrived * every)
      this.gain(type, arrived, now)
    }
  }
}
