import type { DailyWinsTotal } from '../../shared/daily-counts.ts'
import { type LiveArenaPolicy, liveArenaDefaults, liveArenaPolicy } from '../../shared/settings/live-arena.ts'
import { integerIn, isRecord, record, rule, string, where } from '../../shared/shape.ts'
import { isCalendarDay } from '../../shared/time.ts'
import { AccountJsonStore } from './account-json-store.ts'
import { fromEarlierPolicy } from './live-arena-earlier.ts'
import { validateSettings } from './live-arena-policy.ts'
import { PartialSettingsStore } from './partial-settings-store.ts'
import { validator } from './validator.ts'

const dailyWinsTotal = record({
  day: where(string, 'a day', isCalendarDay),
  wins: integerIn(0),
})

/** Only names are judged here; a wrong value has words of its own. */
const policyUpdate = rule<Partial<LiveArenaPolicy>>('an update of the policy', value => {
  const names = isRecord(value) ? Object.keys(value) : []
  return names.length > 0 && names.every(name => Object.hasOwn(liveArenaPolicy.members, name))
})

/** How the Live Arena is fought, and how often it was won today. */
export class LiveArenaStore extends PartialSettingsStore<LiveArenaPolicy> {
  readonly #wins: AccountJsonStore<DailyWinsTotal, null>

  constructor(root: string) {
    super(root, {
      defaults: liveArenaDefaults,
      migrate: fromEarlierPolicy,
      validate: validateSettings,
      update: policyUpdate,
      updateRefusal: 'Invalid Live Arena policy update.',
      unusable: (cause, accountId) => `LIVE_ARENA_POLICY_UNREADABLE: account ${accountId}: ${cause}`,
    })
    this.#wins = new AccountJsonStore(root, {
      suffix: '.daily-wins.json',
      defaults: null,
      validate: validator(dailyWinsTotal, 'Invalid Live Arena daily wins.'),
    })
  }

  dailyWins(accountId: number): DailyWinsTotal | null {
    return this.#wins.settings(accountId)
  }

  saveDailyWins(accountId: number, total: DailyWinsTotal): void {
    this.#wins.save(accountId, total)
  }
}
