import { readFileSync } from 'node:fs'
import {
  type DemonLordHistoryRow,
  type DemonLordHold,
  type DemonLordPolicy,
  type DemonLordReview,
  demonLordDefaults,
  demonLordReview,
  demonLordUpdate,
} from '../../shared/settings/demon-lord.ts'
import {
  type WeeklyClanBossSettings,
  weeklyClanBossDefaults,
  weeklyClanBossSettings,
} from '../../shared/settings/weekly-clan-boss.ts'
import { fits } from '../../shared/shape.ts'
import { instantOf } from '../../shared/time.ts'
import { AccountFiles } from './account-files.ts'
import { AccountJsonStore } from './account-json-store.ts'
import { checkedFights, type DemonLordFight, lowDamageHold, spentKeys } from './demon-lord-fights.ts'
import { EngineLedger } from './engine-ledger.ts'
import { validator } from './validator.ts'

/**
 * The Demon Lord policy, the weekly Clan Boss settings, and what the engine's fight ledger in the same folder says.
 * A ledger that cannot be trusted fails its readers: taken for an empty one, it would let more keys be spent.
 */
export class DemonLordStore extends AccountJsonStore<DemonLordPolicy> {
  readonly #weekly: AccountJsonStore<WeeklyClanBossSettings>
  readonly #fights: AccountFiles<DemonLordFight[]>
  readonly #reviews: EngineLedger<DemonLordReview>

  constructor(root: string) {
    super(root, {
      defaults: demonLordDefaults,
      validate: validPolicy,
      migrate: stored => ({ disabledDifficulties: [], ...stored }),
    })
    this.#weekly = new AccountJsonStore(root, {
      suffix: '.weekly-settings.json',
      defaults: weeklyClanBossDefaults,
      validate: validator(weeklyClanBossSettings, 'Invalid weekly Clan Boss difficulty or Raid preset.'),
    })
    this.#fights = new AccountFiles(
      root,
      '.demon-lord-fights.json',
      (path, accountId) => () => checkedFights(JSON.parse(readFileSync(path, 'utf8')), accountId),
    )
    this.#reviews = new EngineLedger(root, '.demon-lord-review.json')
  }

  weeklySettings(accountId: number): WeeklyClanBossSettings {
    return this.#weekly.settings(accountId)
  }

  /** Unlike a policy, weekly settings that cannot be read are not replaced. */
  saveWeekly(accountId: number, value: unknown): WeeklyClanBossSettings {
    this.#weekly.read(accountId)
    return this.#weekly.save(accountId, value)
  }

  readDemonLordHold(accountId: number): DemonLordHold | null {
    return lowDamageHold(this.#readLedger(accountId), accountId)
  }

  /** When the operator last looked at keys of this difficulty that missed their damage, in ms; null for never. */
  readDemonLordReview(accountId: number, difficulty: number): number | null {
    return this.#reviews.ask(accountId, review => {
      const isOfFight = fits(demonLordReview, review) && review.accountId === accountId
      return isOfFight && review.difficulty === difficulty ? instantOf(review.reviewedAtUtc) : null
    })
  }

  /** The keys that were spent, the newest first. */
  readDemonLordHistory(accountId: number): DemonLordHistoryRow[] {
    return spentKeys(this.#readLedger(accountId))
  }

  #readLedger(accountId: number): DemonLordFight[] {
    return this.#fights.of(accountId).read() ?? []
  }
}

function validPolicy(value: unknown): DemonLordPolicy {
  if (!fits(demonLordUpdate, value)) throw new Error('Invalid Demon Lord policy.')
  const { difficultyOrder, disabledDifficulties, advancedRarePresetId } = value
  return {
    dailyKeyBudget: difficultyOrder.length - disabledDifficulties.length,
    difficultyOrder: [...difficultyOrder],
    disabledDifficulties: [...disabledDifficulties],
    useCumulativeDamage: value.useCumulativeDamage ?? false,
    preResetLockoutEnabled: value.preResetLockoutEnabled ?? false,
    preResetLockoutHours: value.preResetLockoutHours ?? 1,
    ...(advancedRarePresetId ? { advancedRarePresetId } : {}),
  }
}
