import { type IronTwinsPolicy, ironTwinsDefaults, ironTwinsPolicy } from '../../shared/settings/iron-twins.ts'
import { DAY_MS } from '../../shared/time.ts'
import { EngineLedger } from './engine-ledger.ts'
import { PublishedPolicyStore } from './published-policy-store.ts'
import { validator } from './validator.ts'

const REFUSAL = 'Invalid Iron Twins policy.'

/** The ledger counts days from the first day of the year 1. */
const DAYS_BEFORE_EPOCH = 719_162
const REFILL_OPEN = 1
const REFILL_DONE = 2
const REFILL_GEMS = 150

interface KeyLedger {
  day: number
  window: number
  entries: { day: number; window: number; status: string; refillGems: number; observedSpend: number }[]
}

export class IronTwinsStore extends PublishedPolicyStore<IronTwinsPolicy> {
  readonly #keys: EngineLedger<KeyLedger>

  constructor(root: string) {
    super(root, {
      area: 'IRON_TWINS',
      refusal: REFUSAL,
      stamp: 'optional',
      defaults: ironTwinsDefaults,
      validate: validator(ironTwinsPolicy, REFUSAL),
      migrate: withoutKeyLimits,
    })
    this.#keys = new EngineLedger(root, '.iron-twins-keys.json')
  }

  /** Whether the engine has bought today's keys; it may do so once on a Sunday. */
  hasCompletedSundayRefill(accountId: number, now: number): boolean {
    const today = DAYS_BEFORE_EPOCH + Math.floor(now / DAY_MS)
    const completed = this.#keys.ask(accountId, ({ day, window, entries }) => {
      return day === today && window === REFILL_DONE && entries.some(entry => isRefill(entry, today))
    })
    return completed ?? false
  }
}

/** The keys that an account holds are the limit now; the oldest files had neither a limit nor the switch. */
function withoutKeyLimits(stored: Record<string, unknown>): unknown {
  const { dailyKeyAllowance, maxKeysPerRun, ...policy } = stored
  const limits = [dailyKeyAllowance, maxKeysPerRun].filter(limit => limit !== undefined)
  if (limits.length === 0) return { enabled: false, ...policy }
  return limits.every(Number.isSafeInteger) ? policy : stored
}

function isRefill({ day, window, status, refillGems, observedSpend }: KeyLedger['entries'][number], today: number) {
  const complete = day === today && window === REFILL_OPEN && status === 'complete'
  return complete && refillGems === REFILL_GEMS && Number.isSafeInteger(observedSpend) && observedSpend >= 0
}
