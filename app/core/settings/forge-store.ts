import { type ForgePolicy, forgeDefaults, forgePolicy } from '../../shared/settings/forge.ts'
import { fits, INT32_MAX, integerIn, list, partOf } from '../../shared/shape.ts'
import { nextMidnight } from '../../shared/time.ts'
import { EngineLedger, type TickCount, tickCountAt } from './engine-ledger.ts'
import { PartialSettingsStore } from './partial-settings-store.ts'
import { validator } from './validator.ts'

const REFUSAL = 'Invalid Forge settings for this account.'

const questId = integerIn(1, INT32_MAX)
/** One craft can count towards this many quests. */
const QUESTS_PER_CRAFT = 5

interface CraftLedger {
  /** The end of the day that the rest is about. */
  deadline: TickCount
  used: number
  creditHolds?: number[]
  pending?: { target: { accountId: number } } | null
}

export interface ForgeActivity {
  /** Crafts made today. */
  used: number
  /** Whether an earlier craft of the account still has to be read back. */
  pending: boolean
  /** Quests whose credit the game has not confirmed yet. */
  creditHolds: number[]
}

export class ForgeStore extends PartialSettingsStore<ForgePolicy> {
  readonly #crafts: EngineLedger<CraftLedger | null>

  constructor(root: string) {
    super(root, {
      stamp: { refusal: () => REFUSAL },
      defaults: forgeDefaults,
      validate: validator(forgePolicy, REFUSAL),
      migrate: stored => ({ relicSlots: [], ...stored }),
      update: partOf(forgePolicy),
      updateRefusal: 'Invalid Forge settings update.',
    })
    this.#crafts = new EngineLedger(root, '.attempt.json', { maxBytes: 8192 })
  }

  activity(accountId: number, now: number): ForgeActivity | null {
    return this.#crafts.ask(accountId, ledger => {
      const pending = ledger?.pending?.target?.accountId === accountId
      const ofToday =
        ledger?.deadline === tickCountAt(nextMidnight(now)) && fits(forgePolicy.members.dailyAttempts, ledger.used)
      if (!ofToday) return { used: 0, pending, creditHolds: [] }
      const { used, creditHolds } = ledger
      const holds = list(questId, { max: QUESTS_PER_CRAFT * used })
      return { used, pending, creditHolds: fits(holds, creditHolds) ? creditHolds : [] }
    })
  }
}
