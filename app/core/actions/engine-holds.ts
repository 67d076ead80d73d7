import { randomUUID } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { messageOf } from '../../shared/message-of.ts'
import { isRecord } from '../../shared/shape.ts'
import { writeDurably } from '../files/durable-file.ts'
import { renamePatiently } from '../files/patient-rename.ts'

/** What of the engine's records may be reset now. Each once for every time that the account is started. */
export interface HoldPhases {
  /** What held the account back from choosing work. */
  gameplay: boolean
  /** The game shows no battle and no result, so none is open. */
  foregroundIdle: boolean
  /** Nor does it fight one on its own. */
  backgroundIdle: boolean
}

interface HoldResetOptions extends HoldPhases {
  profile: string
  accountId: number
}

interface HoldResetFailure {
  /** A file or a folder. */
  file: string
  error: string
}

type Json = Record<string, unknown>

interface Ledger {
  folder: string
  /** What follows the account's number in the file's name. */
  name: RegExp
  due: (keyof HoldPhases)[]
  /** Ends what nobody will end any more, in place. */
  edit?: (ledger: unknown, phases: HoldPhases) => void
  /** Whether the whole file is such a thing. */
  isLeft?: (text: string) => boolean
}

const ledgers: Ledger[] = [
  { folder: 'iron-twins', name: /^\.iron-twins-keys\.json$/, due: ['backgroundIdle'], edit: endKeyPurchases },
  {
    folder: 'doom-tower',
    name: /^\.doom-tower-blocks\.json$/,
    due: ['gameplay', 'backgroundIdle'],
    edit(ledger, { gameplay, backgroundIdle }) {
      if (backgroundIdle) endTowerRuns(ledger)
      if (gameplay && isRecord(ledger)) clear(ledger, ['lossLatchedDay', 'lossLatchedSession'])
    },
  },
  { folder: 'doom-tower', name: /^\.doom-tower-silver\.json$/, due: ['backgroundIdle'], edit: endTowerRuns },
  {
    folder: 'doom-tower',
    name: /^\.doom-tower-rooms\.json$/,
    due: ['gameplay'],
    edit: ledger => isRecord(ledger) && empty(ledger, ['rooms']),
  },
  {
    folder: 'grim-forest',
    name: /^\.grim-forest-energy\.json$/,
    due: ['foregroundIdle'],
    edit: ledger => end(entriesOf(ledger), { status: 'released', observedSpend: null }),
  },
  {
    folder: 'grim-forest',
    name: /^\.grim-forest-holds\.json$/,
    due: ['gameplay', 'foregroundIdle'],
    edit(ledger, { gameplay, foregroundIdle }) {
      if (!isRecord(ledger)) return
      if (gameplay) empty(ledger, ['bosses', 'uncertainHolds'])
      if (foregroundIdle) clear(ledger, ['pendingFight'])
    },
  },
  {
    folder: 'demon-lord',
    name: /^\.demon-lord-fights\.json$/,
    due: ['gameplay', 'foregroundIdle'],
    edit(ledger, { gameplay, foregroundIdle }) {
      for (const fight of rowsOf(ledger)) {
        const { Result, HeldDifficulty } = fight
        const isHeld = (isRecord(Result) && Result.TargetMet === false) || isSet(HeldDifficulty)
        if (gameplay && isHeld) fight.HoldCleared = true
        if (foregroundIdle && Result === null) fight.Retired = true
      }
    },
  },
  { folder: 'demon-lord', name: /^\.chest-\d+\.attempt$/, due: ['foregroundIdle'], isLeft: () => true },
  { folder: 'classic-arena', name: /^\.refills\.json$/, due: ['foregroundIdle'], edit: endRefills },
  { folder: 'tag-arena', name: /^\.refills\.json$/, due: ['foregroundIdle'], edit: endRefills },
  { folder: 'tag-arena', name: /^\.shop-[^.]+\.json$/, due: ['foregroundIdle'], isLeft: isOpenQuote },
  { folder: 'campaign', name: /^\.background\.json(\.tmp)?$/, due: ['backgroundIdle'], isLeft: () => true },
  {
    folder: 'cursed-city',
    name: /^\.attempts\.json$/,
    due: ['gameplay', 'foregroundIdle'],
    edit(ledger, { gameplay, foregroundIdle }) {
      for (const attempt of rowsOf(ledger)) {
        if (gameplay) Object.assign(attempt, { defeats: 0, skipped: false, dismissRequested: false })
        if (foregroundIdle) attempt.pending = false
      }
    },
  },
]

/**
 * Ends what an earlier owner of the account left open in the engine's records; it would bind the engine for ever.
 * Only while no process of the engine works for the account or its client, and none keeps the old records in memory.
 * Answers with what failed; everything else is done.
 */
export function clearEngineHolds({ profile, accountId, ...phases }: HoldResetOptions): HoldResetFailure[] {
  const failures: HoldResetFailure[] = []
  const attempt = (file: string, work: () => void) => {
    try {
      work()
    } catch (error) {
      failures.push({ file, error: messageOf(error) })
    }
  }
  for (const ledger of ledgers.filter(({ due }) => due.some(phase => phases[phase]))) {
    const folder = join(profile, ledger.folder)
    attempt(folder, () => {
      for (const name of namesIn(folder, ledger, accountId)) {
        const file = join(folder, name)
        attempt(file, () => reset(file, ledger, phases))
      }
    })
  }
  return failures
}

function namesIn(folder: string, { name: form }: Ledger, accountId: number): string[] {
  const account = String(accountId)
  try {
    return readdirSync(folder).filter(name => name.startsWith(account) && form.test(name.slice(account.length)))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return []
    throw error
  }
}

function reset(file: string, { edit, isLeft }: Ledger, phases: HoldPhases): void {
  const text = readFileSync(file, 'utf8')
  // Out of the engine's sight, but kept as evidence.
  if (isLeft?.(text)) renamePatiently(file, `${file}.${randomUUID()}.retired`)
  if (!edit) return
  const ledger: unknown = JSON.parse(text, withExactNumbers)
  const before = JSON.stringify(ledger)
  edit(ledger, phases)
  const after = JSON.stringify(ledger)
  if (after !== before) writeDurably(file, after)
}

/** The engine writes numbers that a double does not hold. */
function withExactNumbers(_name: string, value: unknown, { source }: { source?: string }): unknown {
  const isInexact = typeof value === 'number' && !Number.isSafeInteger(value)
  return isInexact && source !== undefined ? JSON.rawJSON(source) : value
}

function endKeyPurchases(ledger: unknown): void {
  const pending = entriesOf(ledger).filter(isPending)
  const isArmed = ({ start, background }: Json) =>
    [start, background].some(part => isRecord(part) && part.refillArmed === true)
  // The refill may have been bought: today's then counts as used.
  if (isRecord(ledger) && pending.some(entry => entry.day === ledger.day && isArmed(entry))) ledger.window = 2
  end(pending, { status: 'retired' })
}

function endTowerRuns(ledger: unknown): void {
  end(entriesOf(ledger), { status: 'retired', runId: null, observedSpend: null, completedDayId: null })
}

function endRefills(ledger: unknown): void {
  end(rowsOf(ledger), { status: 'retired' })
}

function isOpenQuote(text: string): boolean {
  const quote: unknown = JSON.parse(text)
  return isRecord(quote) && (!('status' in quote) || quote.status === 'pending' || quote.status === 'confirmed')
}

function end(rows: Json[], as: Json): void {
  for (const row of rows.filter(isPending)) Object.assign(row, as)
}

function isPending({ status }: Json): boolean {
  return status === 'pending' || status === 'unknown'
}

function entriesOf(ledger: unknown): Json[] {
  return isRecord(ledger) ? rowsOf(ledger.entries) : []
}

function rowsOf(list: unknown): Json[] {
  return Array.isArray(list) ? list.filter(isRecord) : []
}

function clear(ledger: Json, names: string[]): void {
  for (const name of names) if (isSet(ledger[name])) ledger[name] = null
}

function empty(ledger: Json, names: string[]): void {
  for (const name of names) if (Array.isArray(ledger[name])) ledger[name] = []
}

function isSet(value: unknown): boolean {
  return value !== null && value !== undefined
}
