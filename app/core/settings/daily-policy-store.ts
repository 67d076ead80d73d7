import { messageOf } from '../../shared/message-of.ts'
import {
  type DailyPolicy,
  dailyPolicy,
  dailyPolicyDefaults,
  type GlyphPolicy,
  isStandardGlyph,
  validGlyphPolicy,
} from '../../shared/settings/daily-policy.ts'
import { fits, integerIn, isRecord } from '../../shared/shape.ts'
import { deepFreeze } from '../files/file-cache.ts'
import { HeldDatabase } from '../files/held-database.ts'
import { isAccountId } from './account-files.ts'
import { validator } from './validator.ts'

const DEFAULTS = deepFreeze(dailyPolicyDefaults)

/**
 * Each account's base routine settings, one row of a small database. A row that cannot be trusted holds its account
 * until the process ends, and is never replaced.
 */
export class DailyPolicyStore {
  readonly #database: HeldDatabase
  readonly #heldRows = new Map<number, Error>()
  /** Policies as last read, for as long as their rows say the same. */
  readonly #read = new Map<number, { row: unknown; policy: DailyPolicy }>()

  constructor(file: string) {
    this.#database = new HeldDatabase(file, {
      code: 'DAILY_POLICY',
      name: 'policy',
      version: 1,
      schema: 'CREATE TABLE daily_policy (account_id INTEGER PRIMARY KEY, policy TEXT NOT NULL)',
      isFlushed: true,
    })
  }

  settings(accountId: number): DailyPolicy {
    checkAccountId(accountId)
    this.#database.assertUsable()
    const held = this.#heldRows.get(accountId)
    if (held) throw held
    const row = this.#database.read('Reading the policy table', prepare =>
      prepare('SELECT policy FROM daily_policy WHERE account_id = ?').get(accountId),
    )
    if (!row) return DEFAULTS
    const known = this.#read.get(accountId)
    if (known && known.row === row.policy) return known.policy
    try {
      const policy = deepFreeze(normalizeStoredPolicy(parsedRow(row.policy)))
      this.#read.set(accountId, { row: row.policy, policy })
      return policy
    } catch (error) {
      throw this.#holdRow(accountId, error)
    }
  }

  save(accountId: number, value: unknown): DailyPolicy {
    checkAccountId(accountId)
    const policy = deepFreeze(validateDailyPolicy(value))
    // A row that cannot be read stays as it is.
    this.settings(accountId)
    this.#database.write('Writing the policy table', prepare =>
      prepare(
        'INSERT INTO daily_policy VALUES (?, ?) ON CONFLICT (account_id) DO UPDATE SET policy = excluded.policy',
      ).run(accountId, JSON.stringify(policy)),
    )
    return policy
  }

  /** What the update leaves out stays as the account has it. */
  update(accountId: number, update: unknown): DailyPolicy {
    return this.save(accountId, isRecord(update) ? { ...this.settings(accountId), ...update } : update)
  }

  close(): void {
    this.#database.close()
  }

  #holdRow(accountId: number, error: unknown): Error {
    const held = new Error(
      `DAILY_POLICY_DB_ROW_INVALID: The stored policy row for account ${accountId} is invalid (${messageOf(error)}); the database is held unchanged — repair or remove the file manually; it is never reset or overwritten.`,
      { cause: error },
    )
    this.#heldRows.set(accountId, held)
    return held
  }
}

function checkAccountId(accountId: unknown): void {
  if (!isAccountId(accountId)) throw new Error('Daily policy account IDs must be safe positive integers.')
}

const normalize = validator(dailyPolicy, 'Invalid daily routine policy.')

/** Answers a policy in its normal form, in which a choice of glyphs has a switch. */
function validateDailyPolicy(value: unknown): DailyPolicy {
  if (/^\.glyphPolicy(\.|$)/.test(dailyPolicy.fault(value)?.at ?? ''))
    throw new Error('Glyph settings require a gear level and one or more unique stat-specific Glyph values.')
  return normalize(isRecord(value) && value.glyphPolicy ? { glyphEnabled: false, ...value } : value)
}

function parsedRow(policy: unknown): unknown {
  if (typeof policy !== 'string') throw new Error('the stored policy is not text')
  try {
    return JSON.parse(policy)
  } catch (error) {
    throw new Error(`the stored policy is not JSON (${messageOf(error)})`, { cause: error })
  }
}

/** Reads what any earlier version stored. */
export function normalizeStoredPolicy(stored: unknown): DailyPolicy {
  if (!isRecord(stored)) return validateDailyPolicy(stored)
  const { accessoryMaxSilver, accessoryUpgradeEnabled, gearAscension, glyphApproval, masteryApproval, ...policy } =
    stored
  if (accessoryMaxSilver !== undefined && !fits(integerIn(0), accessoryMaxSilver))
    throw new Error('Invalid legacy accessory upgrade silver limit.')
  const beforeArenaSwitch = Object.keys(policy).length === 2
  const today = beforeArenaSwitch ? { arenaFarmingEnabled: false, ...policy } : policy
  if (!validGlyphPolicy(policy.glyphPolicy)) return validateDailyPolicy(today)
  const glyphPolicy = withStandardGlyphs(policy.glyphPolicy)
  // A choice that had no switch counts as approved.
  return validateDailyPolicy({ glyphEnabled: glyphPolicy !== null, ...today, glyphPolicy })
}

/** Only glyphs of one stat can be chosen any more. */
function withStandardGlyphs({ gearLevel, materialIds }: GlyphPolicy): GlyphPolicy | null {
  const standard = materialIds.filter(isStandardGlyph)
  return standard.length > 0 ? { gearLevel, materialIds: standard } : null
}
