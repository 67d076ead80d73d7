import { readFileSync, rmSync, statSync } from 'node:fs'
import { basename, join } from 'node:path'
import { type GearSellHistoryRow, type GearSellPolicy, gearSellDefaults } from '../../shared/settings/gear-sell.ts'
import { boolean, fits, isRecord, record } from '../../shared/shape.ts'
import { stamp } from '../../shared/time.ts'
import { writePatiently } from '../files/durable-file.ts'
import { deepFreeze, statusOf } from '../files/file-cache.ts'
import { AccountFiles, accountKey } from './account-files.ts'
import {
  MAX_SELL_SETUP_BYTES,
  SUPPORTED_VERSION,
  validateRslXtenderSellSetup,
  withoutByteOrderMark,
} from './sell-setup.ts'

const MAX_HISTORY_ENTRIES = 50
const DEFAULTS = deepFreeze(gearSellDefaults)
const switchAlone = record({ enabled: boolean })

/**
 * Whether new gear is sold after fights, the sell setup that the engine goes by, and what it decided. Damaged content
 * counts as none; a file that cannot be read at this moment fails, because a save would lose what it holds.
 */
export class GearSellStore {
  readonly root: string
  readonly #policies: AccountFiles<GearSellPolicy>
  readonly #histories: AccountFiles<GearSellHistoryRow[]>

  constructor(root: string) {
    this.root = root
    this.#policies = new AccountFiles(root, '.json', path => () => policyFrom(contentOf(path)))
    this.#histories = new AccountFiles(root, '.history.json', path => () => historyFrom(contentOf(path)))
  }

  /** Without the copy of the sell setup there is nothing to go by, whatever was saved. */
  settings(accountId: number): GearSellPolicy {
    const policy = this.#policies.of(accountId).read()
    return policy && statusOf(this.#sellFilePath(accountId)) !== null ? policy : DEFAULTS
  }

  /** False also when that cannot be told right now. */
  isEnabledWithValidFile(accountId: number): boolean {
    try {
      const { enabled, hasValidFile } = this.settings(accountId)
      return enabled && hasValidFile
    } catch {
      return false
    }
  }

  saveEnabled(accountId: number, value: unknown): GearSellPolicy {
    if (!fits(switchAlone, value)) throw new Error('Invalid gear selling settings.')
    const current = this.settings(accountId)
    if (value.enabled && !current.hasValidFile)
      throw new Error('Load a valid RSL-Xtender sell file before enabling post-fight gear selling.')
    return this.#savePolicy(accountId, { ...current, ...value })
  }

  importFile(accountId: number, sourcePath: unknown, now = Date.now()): GearSellPolicy {
    if (typeof sourcePath !== 'string' || sourcePath.trim() === '') throw new Error('Sell file path is required.')
    const text = sellFileText(sourcePath)
    const summary = validateRslXtenderSellSetup(text)
    const { enabled } = this.settings(accountId)
    writePatiently(this.#sellFilePath(accountId), withoutByteOrderMark(text))
    return this.#savePolicy(accountId, {
      enabled,
      fileName: basename(sourcePath),
      sourcePath,
      ...summary,
      loadedAt: stamp(now),
      hasValidFile: true,
    })
  }

  reloadFile(accountId: number, now = Date.now()): GearSellPolicy {
    const { sourcePath } = this.settings(accountId)
    if (sourcePath === null) throw new Error('No source sell file path is saved for this account.')
    return this.importFile(accountId, sourcePath, now)
  }

  /** The history stays. */
  clearFile(accountId: number): GearSellPolicy {
    rmSync(this.#sellFilePath(accountId), { force: true })
    return this.#savePolicy(accountId, DEFAULTS)
  }

  /** Oldest first. */
  history(accountId: number): readonly GearSellHistoryRow[] {
    return this.#histories.of(accountId).read() ?? []
  }

  appendHistory(
    accountId: number,
    items: readonly Partial<GearSellHistoryRow>[],
    at = new Date().toISOString(),
  ): readonly GearSellHistoryRow[] {
    const earlier = this.history(accountId)
    if (items.length === 0) return earlier
    const rows = [...earlier, ...items.map(item => historyRow(item, at))].slice(-MAX_HISTORY_ENTRIES)
    writeReadably(this.#histories.of(accountId).path, rows)
    return rows
  }

  #sellFilePath(accountId: number): string {
    return join(this.root, `${accountKey(accountId)}.sell-setup.json`)
  }

  #savePolicy(accountId: number, policy: GearSellPolicy): GearSellPolicy {
    writeReadably(this.#policies.of(accountId).path, policy)
    return policy
  }
}

/** Undefined when the file holds no JSON. */
function contentOf(path: string): unknown {
  const text = readFileSync(path, 'utf8')
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function writeReadably(path: string, value: unknown): void {
  writePatiently(path, JSON.stringify(value, null, 2))
}

function policyFrom(stored: unknown): GearSellPolicy {
  if (!isRecord(stored) || !textOrNull(stored.fileName) || stored.version !== SUPPORTED_VERSION) return DEFAULTS
  return {
    enabled: Boolean(stored.enabled),
    fileName: textOrNull(stored.fileName),
    sourcePath: textOrNull(stored.sourcePath),
    version: SUPPORTED_VERSION,
    exportedAt: textOrNull(stored.exportedAt),
    setsCount: countOf(stored.setsCount),
    factionsCount: countOf(stored.factionsCount),
    ruleCount: countOf(stored.ruleCount),
    loadedAt: textOrNull(stored.loadedAt),
    hasValidFile: true,
  }
}

function textOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null
}

function countOf(value: unknown): number {
  return Number.isInteger(value) ? (value as number) : 0
}

function sellFileText(path: string): string {
  const status = statSync(path)
  if (!status.isFile()) throw new Error('Selected path is not a file.')
  if (status.size < 1 || status.size > MAX_SELL_SETUP_BYTES)
    throw new Error('Selected sell file size is outside the supported limit (max 4 MiB).')
  return readFileSync(path, 'utf8')
}

function historyFrom(stored: unknown): GearSellHistoryRow[] {
  return Array.isArray(stored) ? stored.slice(-MAX_HISTORY_ENTRIES) : []
}

function historyRow(item: Partial<GearSellHistoryRow>, at: string) {
  const { id, location, rankId, rarity, slot, primary, secondaries, sellPrice, sold, reason } = item
  return {
    at,
    id,
    location: location === 'inbox' ? 'inbox' : 'storage',
    rankId,
    rarity,
    slot,
    primary,
    secondaries: Array.isArray(secondaries) ? secondaries : [],
    sellPrice,
    sold: Boolean(sold),
    reason: String(reason ?? ''),
  } as GearSellHistoryRow
}
