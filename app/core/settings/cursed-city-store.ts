import { type CursedCityPolicy, cursedCityDefaults, cursedCityPolicy } from '../../shared/settings/cursed-city.ts'
import { partOf } from '../../shared/shape.ts'
import { instantOf, nextMidnight } from '../../shared/time.ts'
import { accountKey } from './account-files.ts'
import { areaRules } from './area-rules.ts'
import { EngineLedger } from './engine-ledger.ts'
import { PartialSettingsStore } from './partial-settings-store.ts'
import { validator } from './validator.ts'

const REFUSAL = 'Invalid Cursed City policy.'

/** A district's clear, as the engine keeps it until the game has credited it. */
interface Clear {
  pending: boolean
  awaitingQuestCredit: boolean
  finishId: string | null
  clearQuest: { complete: boolean; questId: number; deadlineUtc: string } | null
}

export class CursedCityStore extends PartialSettingsStore<CursedCityPolicy> {
  readonly #clears: EngineLedger<Clear[]>

  constructor(root: string) {
    super(root, {
      ...areaRules({ area: 'CURSED_CITY', refusal: REFUSAL, stamp: 'optional' }),
      defaults: cursedCityDefaults,
      validate: validator(cursedCityPolicy, REFUSAL),
      // Keys were always favoured for Amius before that became a choice.
      migrate: stored => ({ ...cursedCityDefaults, prioritizeEclipseKeys: stored.amiusEnabled === true, ...stored }),
      update: partOf(cursedCityPolicy),
      updateRefusal: 'Invalid Cursed City policy update.',
    })
    this.#clears = new EngineLedger(root, '.attempts.json', { maxBytes: 2 ** 20 })
  }

  override update(accountId: number, update: unknown): CursedCityPolicy {
    accountKey(accountId)
    return super.update(accountId, update)
  }

  /** Whether a clear of today still waits for the game to credit its quest. */
  pendingQuestCredit(accountId: number, now: number): boolean {
    const endOfDay = nextMidnight(now)
    return this.#clears.ask(accountId, clears => clears.some(clear => awaitsCredit(clear, endOfDay))) ?? false
  }
}

function awaitsCredit({ pending, awaitingQuestCredit, finishId, clearQuest }: Clear, endOfDay: number): boolean {
  if (!(pending === true || awaitingQuestCredit === true) || typeof finishId !== 'string' || !finishId) return false
  const open = clearQuest?.complete === false && clearQuest.questId > 0
  return open && instantOf(clearQuest.deadlineUtc) === endOfDay
}
