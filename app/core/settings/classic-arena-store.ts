import { championFamilies } from '../../shared/champions.ts'
import {
  type ClassicArenaHistoryRow,
  type ClassicArenaPolicy,
  classicArenaPolicy,
} from '../../shared/settings/classic-arena.ts'
import { fits, integer, list } from '../../shared/shape.ts'
import { ArenaStore } from './arena-store.ts'
import { validator } from './validator.ts'

export const validatePolicy = validator(classicArenaPolicy, 'Invalid Classic Arena farming rules.')

/** Rules for the Classic Arena. Null stands for an account without any: it takes no part. */
export class ClassicArenaStore extends ArenaStore<ClassicArenaPolicy, ClassicArenaHistoryRow, null> {
  constructor(root: string) {
    super(root, {
      defaults: null,
      migrate: withTodaysRules,
      validate: validatePolicy,
      history: { key: 'battleId', mismatch: 'Classic Arena history account mismatch.' },
    })
  }
}

/** Once, a loss stopped the whole arena for some minutes; now it puts that opponent aside for some hours. */
function withTodaysRules({ cooldownAfterLoss, lossCooldownMinutes, ...stored }: Record<string, unknown>): unknown {
  const rules = {
    useExpiringInboxRefills: true,
    additionalInboxRefillsPerDay: 0,
    ...stored,
    avoidChampionIds: familiesOf(stored.avoidChampionIds),
  }
  if (cooldownAfterLoss === undefined || 'skipAfterLoss' in stored) return rules
  return { ...rules, skipAfterLoss: cooldownAfterLoss, opponentSkipHours: skipHoursFor(lossCooldownMinutes) }
}

function familiesOf(championIds: unknown): unknown {
  return fits(list(integer), championIds) ? championFamilies(championIds) : championIds
}

function skipHoursFor(minutes: unknown): number {
  if (!Number.isInteger(minutes)) return 24
  return [12, 24, 48].find(hours => (minutes as number) <= hours * 60) ?? 72
}
