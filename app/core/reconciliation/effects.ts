import type { ActionName, ReservingAction } from '../../shared/actions.ts'
import { resource } from '../../shared/resources.ts'
import type { ClassicArenaHistoryRow } from '../../shared/settings/classic-arena.ts'
import { isRecord } from '../../shared/shape.ts'
import { resourceAmount } from '../../shared/snapshot/reading.ts'
import type { QuestRow } from '../../shared/snapshot/snapshot.ts'
import { arenaUtc, parseUtcIso } from '../../shared/time.ts'
import { questPoints } from '../runs/operation-baselines.ts'
import type { OperationRecord } from '../runs/operation-record.ts'
import {
  confirmed,
  contradictory,
  type EffectFacts,
  type EffectReader,
  type EffectReading,
  missing,
  unchanged,
} from './effect-reading.ts'
import { demonLordEvidence, doomTowerEvidence } from './tower-and-boss-effects.ts'

export const ARENA_ACTIONS: ReadonlySet<string> = new Set(['classic-arena-farm', 'tag-arena-farm'])
const SETTLED_ARENA_RESULTS: readonly string[] = ['win', 'loss', 'draw']
const GRIM_FOREST_QUESTS = 27

const readers: Partial<Record<ActionName, EffectReader>> = {
  'tavern-upgrade': questEvidence,
  'artifact-upgrade': questEvidence,
  'summon-champions': questEvidence,
  'campaign-daily': questEvidence,
  'classic-arena-farm': tokenEvidence,
  'tag-arena-farm': tokenEvidence,
  'grim-forest-daily': facts => (isForestQuestReward(facts) ? forestQuestEvidence(facts) : grimForestEvidence(facts)),
  'iron-twins': ironTwinsEvidence,
  'doom-tower-block': doomTowerEvidence,
  'doom-tower-progression': doomTowerEvidence,
  'doom-tower-silver': doomTowerEvidence,
  'doom-tower-secret-room': doomTowerEvidence,
  'demon-lord-fight': demonLordEvidence,
  'demon-lord-daily': demonLordEvidence,
} satisfies Record<ReservingAction, EffectReader>

export function appraiseEffect(facts: EffectFacts): EffectReading {
  const { action } = facts.operation
  const read = readers[action] ?? (/reward|claim|loyalty|playtime|shop/.test(action) ? rewardEvidence : null)
  return read?.(facts) ?? missing('UNSUPPORTED_ACTION_EVIDENCE')
}

/**
 * The operation, aimed at the opponent who was really fought: a quest that asks for power can change the choice.
 * Battles count from its reservation until its run ended, and before the next one began.
 */
export function redirectedArenaOperation(
  operation: OperationRecord,
  history: readonly ClassicArenaHistoryRow[],
  end: string | null,
  nextStart: string | null = null,
): OperationRecord {
  if (operation.action !== 'classic-arena-farm') return operation
  const from = Date.parse(operation.createdAt)
  const until = parseUtcIso(end ?? operation.finishedAt)?.ms ?? Number.POSITIVE_INFINITY
  const next = parseUtcIso(nextStart)?.ms ?? Number.POSITIVE_INFINITY
  const startOf = (row: ClassicArenaHistoryRow) => arenaUtc(row.startedAt)?.ms ?? Number.NaN
  const fought = history
    .filter(row => row.accountId === operation.accountId && startOf(row) >= from)
    .filter(row => startOf(row) <= until && startOf(row) < next)
    .reduce<ClassicArenaHistoryRow | null>((last, row) => (last && startOf(last) >= startOf(row) ? last : row), null)
  if (!fought?.advancedPowerRedirect) return operation
  const { opponentId } = fought
  return { ...operation, target: { ...operation.target, key: `classic-arena:opponent:${opponentId}`, opponentId } }
}

function questEvidence({ operation, expected, snapshot: { state } }: EffectFacts): EffectReading {
  const { questId, points: targetPoints, prototypeId, complete } = expected
  const before = operation.before.points
  if (questId === undefined || targetPoints === undefined || before === undefined)
    return missing('QUEST_EXPECTATION_MISSING')
  const row = state.Quests?.Quests.find(quest => quest.QuestId === questId)
  if (!row) return missing('QUEST_ROW_ABSENT', { questId })
  if (prototypeId !== undefined && row.PrototypeId !== prototypeId)
    return contradictory('QUEST_PROTOTYPE_MISMATCH', { questId })
  const expectedPeriod = parseUtcIso(operation.periodId)?.text
  if (expectedPeriod) {
    const period = parseUtcIso(row.TimeDeadlineUtc)?.text
    if (!period) return missing('QUEST_PERIOD_UNREAD', { questId })
    if (period !== expectedPeriod) return contradictory('QUEST_PERIOD_CHANGED', { questId, period, expectedPeriod })
  }
  const { points, isComplete } = questPoints(row)
  if (points === null) return missing('QUEST_POINTS_UNREAD', { questId })
  const facts = { questId, points, targetPoints }
  if (points >= targetPoints || (isComplete && complete !== false)) return confirmed('QUEST_POINTS_CONFIRMED', facts)
  if (points === before && !isComplete) return unchanged('QUEST_POINTS_UNCHANGED', facts)
  return contradictory('QUEST_POINTS_CONTRADICTORY', facts)
}

function tokenEvidence(facts: EffectFacts): EffectReading {
  const { tokens } = facts.expected
  if (!tokens) return missing('TOKEN_EXPECTATION_MISSING')
  const { field, before, after, allowIncrease } = tokens
  const current = facts.account[field]
  if (current === null) return missing('TOKEN_BALANCE_UNREAD', { field })
  const fight = fightAgainstTarget(facts)
  const values = { field, current, after }
  const fightUnproven = () => missing('ARENA_OPPONENT_RESULT_UNCONFIRMED', values)
  // A refill and a fight together can leave the balance where it was.
  if (allowIncrease && after === before && fight === 'proven')
    return confirmed('ARENA_OPPONENT_RESULT_CONFIRMED', values)
  if (allowIncrease && current > before)
    return fight === 'unproven' ? fightUnproven() : confirmed('TOKEN_REFILL_OR_PROGRESS_CONFIRMED', values)
  if (after >= before) return missing('TOKEN_DEBIT_NOT_EXPECTED', { field, before, after })
  if (current <= after) return fight === 'unproven' ? fightUnproven() : confirmed('TOKEN_DEBIT_CONFIRMED', values)
  if (current === before) return unchanged('TOKEN_UNCHANGED', values)
  return contradictory('TOKEN_DEBIT_CONTRADICTORY', values)
}

/** Spent tokens alone do not tell whose fight it was, where one opponent was aimed at. */
function fightAgainstTarget({
  operation,
  snapshot: { state },
  context,
}: EffectFacts): 'untargeted' | 'proven' | 'unproven' {
  const { opponentId } = operation.target
  if (operation.action !== 'classic-arena-farm' || opponentId === undefined) return 'untargeted'
  const opponents = state.Arena?.Classic?.Opponents ?? []
  if (opponents.some(({ Id, Status }) => Id === opponentId && Status !== 0)) return 'proven'
  const created = Date.parse(operation.createdAt)
  const isProof = (row: ClassicArenaHistoryRow) =>
    row.opponentId === opponentId &&
    SETTLED_ARENA_RESULTS.includes(row.result) &&
    (arenaUtc(row.finishedAt)?.ms ?? Number.NaN) >= created
  return context.arenaHistory?.some(isProof) ? 'proven' : 'unproven'
}

function ironTwinsEvidence({ operation, expected, snapshot, account, context }: EffectFacts): EffectReading {
  const { pickup } = context
  if (pickup && snapshot.captured_utc.startsWith(operation.periodId)) {
    const { runId, stageId, observedSpend, energyBefore, energyAfter } = pickup
    const facts = { runId, stageId, observedSpend, energyBefore, energyAfter, result: 'collected' }
    return confirmed('IRON_TWINS_PICKUP_CONFIRMED', facts)
  }
  const { resource: keys, energy } = expected
  if (keys?.id !== resource.fortressKey || !energy) return missing('IRON_TWINS_EXPECTATION_MISSING')
  const amount = resourceAmount(account, keys.id)
  if (amount === null) return missing('IRON_TWINS_KEY_UNREAD')
  const facts = { amount, energy: account.Energy, energyAfter: energy.after }
  const isEnergySpent = account.Energy <= energy.after
  if (amount <= keys.after && isEnergySpent) return confirmed('IRON_TWINS_KEY_AND_ENERGY_CONFIRMED', facts)
  const isUntouched = amount >= keys.before && !isEnergySpent
  if (amount <= keys.after) return contradictory('IRON_TWINS_ENERGY_CONTRADICTORY', facts, isUntouched)
  if (amount !== keys.before) return contradictory('IRON_TWINS_KEY_CONTRADICTORY', facts, isUntouched)
  if (account.Energy === energy.before) return unchanged('IRON_TWINS_UNCHANGED', facts)
  return missing('IRON_TWINS_ENERGY_OR_BACKGROUND_MISSING', facts, isUntouched)
}

function isForestQuestReward({ operation: { accountId }, context: { forestTarget } }: EffectFacts): boolean {
  return forestTarget?.action === 'quest-reward' && forestTarget.account === accountId
}

function forestQuestEvidence({ snapshot: { state }, context: { forestTarget } }: EffectFacts): EffectReading {
  const { questId, prototypeId } = forestTarget ?? {}
  const isClaimed = ({ QuestId, PrototypeId, CategoryId, PrizeGiven }: QuestRow) =>
    QuestId === questId && PrototypeId === prototypeId && CategoryId === GRIM_FOREST_QUESTS && PrizeGiven
  return state.QuestsError === null && state.Quests?.Quests.some(isClaimed)
    ? confirmed('GRIM_FOREST_QUEST_REWARD_OBSERVED', { questId })
    : missing('GRIM_FOREST_QUEST_REWARD_UNCONFIRMED', { questId })
}

const freeDraw = /^grim-forest:[1-9]\d*:[12]:[1-9]\d*:draw$/

function grimForestEvidence({ operation, expected, account }: EffectFacts): EffectReading {
  if (freeDraw.test(operation.target.key)) return missing('GRIM_FOREST_DRAW_EVIDENCE_MISSING')
  const energy = expected.resource
  if (energy?.id !== resource.distortedEnergy) return missing('GRIM_FOREST_EXPECTATION_MISSING')
  const amount = resourceAmount(account, energy.id)
  if (amount === null) return missing('GRIM_FOREST_ENERGY_UNREAD')
  const { before, after, allowZeroDebit } = energy
  const values = { amount, before, after }
  const contradiction = () => contradictory('GRIM_FOREST_ENERGY_CONTRADICTORY', values, amount > before)
  if (allowZeroDebit && after === before) {
    if (amount === before) return unchanged('GRIM_FOREST_ZERO_DEBIT_UNCHANGED', values)
    if (amount !== before - 1) return contradiction()
    return confirmed('GRIM_FOREST_ENERGY_CONFIRMED', { amount, after: amount })
  }
  if (after >= before) return missing('GRIM_FOREST_ENERGY_DEBIT_NOT_EXPECTED', values)
  if (amount <= after) return confirmed('GRIM_FOREST_ENERGY_CONFIRMED', { amount, after })
  return amount === before ? unchanged('GRIM_FOREST_UNCHANGED', { amount, before }) : contradiction()
}

function rewardEvidence({ expected: { revision }, snapshot }: EffectFacts): EffectReading {
  if (typeof revision !== 'object') return missing('REWARD_REVISION_EXPECTATION_MISSING')
  const { field, before, after } = revision
  const value = readPath(snapshot.state, field)
  if (typeof value !== 'number') return missing('REWARD_REVISION_UNREAD')
  if (value >= after) return confirmed('REWARD_REVISION_CONFIRMED', { field, value })
  if (value === before) return unchanged('REWARD_REVISION_UNCHANGED', { field, value })
  return contradictory('REWARD_REVISION_CONTRADICTORY', { field, value })
}

/** The value at a path such as "Account.Gems". */
function readPath(state: unknown, path: string): unknown {
  const names = path.split('.')
  if (path.length > 256 || names.length > 12) return undefined
  return names.reduce((value, name) => (isRecord(value) && Object.hasOwn(value, name) ? value[name] : undefined), state)
}
