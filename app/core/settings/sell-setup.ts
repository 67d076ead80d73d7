import { messageOf } from '../../shared/message-of.ts'
import { boolean, fits, having, integerIn, isRecord, list, nullable, oneOf } from '../../shared/shape.ts'

export const SUPPORTED_VERSION = 3
export const MAX_SELL_SETUP_BYTES = 4 * 1024 * 1024

interface SellSetupSummary {
  version: number
  exportedAt: string | null
  setsCount: number
  factionsCount: number
  ruleCount: number
}

type Members = Record<string, unknown>

/** Checks a sell setup that RSL-Xtender exported, to its last rule, and answers what it holds. */
export function validateRslXtenderSellSetup(text: string): SellSetupSummary {
  demand(text.trim() !== '', 'Sell file is empty.')
  demand(Buffer.byteLength(text) <= MAX_SELL_SETUP_BYTES, 'Sell file exceeds the 4 MiB limit.')
  const { app, kind, version, exported_at: exportedAt = null, sets, factions } = parsedRoot(text)
  demand(app === 'RSL-Xtender', 'File is not an RSL-Xtender export (expected app: "RSL-Xtender").')
  demand(kind === 'sell-setup', 'File is not an RSL-Xtender sell setup (expected kind: "sell-setup").')
  demand(version === SUPPORTED_VERSION, `Unsupported RSL-Xtender sell-setup version (expected ${SUPPORTED_VERSION}).`)
  demand(exportedAt === null || typeof exportedAt === 'string', 'exported_at must be a string.')
  demand(sets !== undefined || factions !== undefined, "Sell file contains neither 'sets' nor 'factions'.")
  const bySet = checkGroups(sets, 'sets')
  const byFaction = checkGroups(factions, 'factions')
  return {
    version: SUPPORTED_VERSION,
    exportedAt,
    setsCount: bySet.groups,
    factionsCount: byFaction.groups,
    ruleCount: bySet.rules + byFaction.rules,
  }
}

function demand(holds: boolean, refusal: string): asserts holds {
  if (!holds) throw new Error(refusal)
}

function parsedRoot(text: string): Members {
  let root: unknown
  try {
    root = JSON.parse(withoutByteOrderMark(text))
  } catch (error) {
    throw new Error(`Sell file is not valid JSON: ${messageOf(error)}`, { cause: error })
  }
  demand(isRecord(root), 'Sell file root must be a JSON object.')
  return root
}

export function withoutByteOrderMark(text: string): string {
  return text.replace(/^\uFEFF/, '')
}

/** Rules for the slots of each set or faction. */
function checkGroups(container: unknown, label: string): { groups: number; rules: number } {
  if (container === undefined) return { groups: 0, rules: 0 }
  demand(isRecord(container), `'${label}' must be a JSON object.`)
  let rules = 0
  for (const [key, slots] of Object.entries(container)) {
    demand(/^[1-9]\d*$/.test(key), `Invalid ${label} key '${key}'.`)
    demand(isRecord(slots), `${label}[${key}] must be a JSON object.`)
    for (const [slot, content] of Object.entries(slots)) {
      const place = `${label}[${key}][${slot}]`
      demand(/^[1-9]$/.test(slot), `Invalid slot key '${slot}' in ${label}[${key}].`)
      demand(isRecord(content) && Array.isArray(content.rules), `${place} must contain a 'rules' array.`)
      for (const rule of content.rules) checkRule(rule, place)
      rules += content.rules.length
    }
  }
  return { groups: Object.keys(container).length, rules }
}

const RULE_MEMBERS = new Set([
  'rarities',
  'min_rank',
  'max_rank',
  'min_level',
  'max_level',
  'level_op',
  'primary',
  'sub_groups',
  'enabled',
  'id',
  'name',
  'label',
  'note',
  'description',
])

const rarityList = list(integerIn(1, 6))
const minRank = nullable(integerIn(1, 6))
const maxRank = integerIn(0, 6)
const level = nullable(integerIn(0, 16))
const levelComparison = oneOf('le', 'eq', 'ge')
const minCount = integerIn(1)
const statEntry = having({ kind: integerIn(1, 18), absolute: boolean })

function checkRule(rule: unknown, place: string): void {
  demand(isRecord(rule), `Rule must be an object in ${place}.`)
  const unsupported = Object.keys(rule).find(member => !RULE_MEMBERS.has(member))
  demand(unsupported === undefined, `Unsupported rule property '${unsupported}' in ${place}.`)
  const { enabled = true, rarities, primary = [], sub_groups: groups = [] } = rule
  const { min_rank = null, max_rank, min_level = null, max_level = null, level_op } = rule
  demand(typeof enabled === 'boolean', `Rule 'enabled' must be boolean in ${place}.`)
  demand(Array.isArray(rarities), `Rule missing 'rarities' array in ${place}.`)
  demand(fits(rarityList, rarities), `Invalid rarity value in ${place}.`)
  demand(fits(maxRank, max_rank), `Rule missing valid 'max_rank' (0..6) in ${place}.`)
  demand(fits(minRank, min_rank), `Rule has invalid 'min_rank' in ${place}.`)
  demand(fits(level, min_level), `Rule has invalid 'min_level' in ${place}.`)
  demand(fits(level, max_level), `Rule has invalid 'max_level' in ${place}.`)
  demand(
    level_op === undefined || (fits(levelComparison, level_op) && max_level !== null),
    `Rule 'level_op' requires 'le', 'eq', or 'ge' and a valid 'max_level' in ${place}.`,
  )
  demand(Array.isArray(primary), `Rule 'primary' must be an array in ${place}.`)
  demand(
    primary.every(entry => fits(statEntry, entry)),
    `Invalid stat entry in ${place}.primary.`,
  )
  demand(Array.isArray(groups), `Rule 'sub_groups' must be an array in ${place}.`)
  for (const group of groups) checkSubGroup(group, `${place}.sub_groups`)
}

function checkSubGroup(group: unknown, place: string): void {
  demand(isRecord(group), `Sub-group must be an object in ${place}.`)
  const { mode, members, min_count } = group
  demand(mode === 'lacks' || mode === 'has', `Unsupported sub-group mode '${mode}' in ${place}.`)
  demand(Array.isArray(members), `Sub-group missing members array in ${place}.`)
  demand(
    members.every(entry => fits(statEntry, entry)),
    `Invalid stat entry in ${place}.members.`,
  )
  demand(fits(minCount, min_count), `Sub-group missing valid min_count (>= 1) in ${place}.`)
}
