import { isDeepStrictEqual } from 'node:util'
import { resource } from '../../shared/resources.ts'
import { resourceAmount } from '../../shared/snapshot/reading.ts'
import type { DoomTowerDifficulty } from '../../shared/snapshot/snapshot.ts'
import { toIso } from '../../shared/time.ts'
import type { Change } from '../runs/expected-effect.ts'
import { confirmed, contradictory, type EffectFacts, type EffectReading, missing, unchanged } from './effect-reading.ts'
import type { RepeatReport } from './evidence-context.ts'

const TOWER_KEYS: readonly number[] = [resource.doomTowerGoldKey, resource.doomTowerSilverKey]

/** What every reading of the tower has found when the kinds of work part. */
interface TowerReading extends EffectFacts {
  amount: number
  keys: Change
  values: object
}

export function doomTowerEvidence(facts: EffectFacts): EffectReading {
  const { operation, expected, account } = facts
  const tower = account.DoomTower
  if (!expected.rotation) return missing('DOOM_ROTATION_EXPECTATION_MISSING')
  if (tower.Error !== null) return missing('DOOM_TOWER_READ_ABSENT')
  const observedRotation = {
    staticRotationId: tower.StaticRotationId,
    userRotationId: tower.UserRotationId,
    regionTypeId: tower.RegionTypeId,
  }
  if (!isDeepStrictEqual(observedRotation, expected.rotation))
    return contradictory('DOOM_ROTATION_MISMATCH', { observedRotation })
  const keys = expected.resource
  if (!keys || !TOWER_KEYS.includes(keys.id)) return missing('DOOM_RESOURCE_EXPECTATION_MISSING')
  const amount = resourceAmount(account, keys.id)
  if (amount === null) return missing('DOOM_RESOURCE_UNREAD')
  const reading = { ...facts, amount, keys, values: { observedRotation, amount, resourceId: keys.id } }
  if (operation.action === 'doom-tower-secret-room') return secretRoomEvidence(reading)
  return operation.action === 'doom-tower-silver' ? silverEvidence(reading) : floorEvidence(reading)
}

/** Gold keys are spent to pass floors: without one more, a spent key proves nothing. */
function floorEvidence({ expected: { floors }, account, amount, keys, values }: TowerReading): EffectReading {
  if (!floors) return missing('DOOM_GOLD_FLOOR_EVIDENCE_REQUIRED', values)
  const difficulty = account.DoomTower.Difficulties.find(row => row.DifficultyId === floors.difficultyId)
  if (!difficulty) return missing('DOOM_FLOOR_ROWS_ABSENT', values)
  if (isUnattempted(difficulty)) return missing('DOOM_FLOOR_PASS_UNREAD', values)
  const passed = difficulty.Floors.filter(floor => floor.Passed).length
  const facts = { ...values, passed }
  if (passed !== floors.before && passed < floors.after) return contradictory('DOOM_FLOOR_CONTRADICTORY', facts)
  const hasClimbed = passed >= floors.after
  if (hasClimbed && amount <= keys.after) return confirmed('DOOM_EFFECT_CONFIRMED', facts)
  if (!hasClimbed && amount === keys.before) return unchanged('DOOM_UNCHANGED', facts)
  return contradictory('DOOM_EFFECT_CONTRADICTORY', facts, !hasClimbed && amount > keys.before)
}

/** Nothing shows that such floors belong to the current rotation: that none is passed was not read there. */
function isUnattempted({ RotationStartUtc, Floors, StageIndicatorFloor }: DoomTowerDifficulty): boolean {
  const isUnread = RotationStartUtc === null && Floors.every(floor => floor.Passed === null)
  return isUnread && StageIndicatorFloor !== null && StageIndicatorFloor !== 1
}

function secretRoomEvidence({ operation: { target }, account, amount, keys, values }: TowerReading): EffectReading {
  const { difficultyId, stageId } = target
  if (difficultyId === undefined || stageId === undefined) return missing('DOOM_ROOM_TARGET_MISSING', values)
  const difficulty = account.DoomTower.Difficulties.find(row => row.DifficultyId === difficultyId)
  const room = difficulty?.Rooms.find(row => row.StageId === stageId)
  if (!room) return missing('DOOM_ROOM_ROW_UNREAD', { ...values, difficultyId, stageId })
  const facts = { ...values, difficultyId, stageId, completed: room.Completed }
  if (room.Completed) return confirmed('DOOM_ROOM_CLEAR_CONFIRMED', facts)
  if (amount === keys.before) return unchanged('DOOM_ROOM_UNCHANGED', facts)
  return contradictory('DOOM_EFFECT_CONTRADICTORY', facts, amount > keys.before)
}

/** The game repeats bosses on its own; only its own report proves that it did. */
function silverEvidence(reading: TowerReading): EffectReading {
  const { amount, keys, values } = reading
  const report = matchingBackground(reading) ?? reading.context.repeats
  if (!report) return missing('DOOM_SILVER_REPORT_REQUIRED', values)
  if (amount <= keys.after) return confirmed('DOOM_SILVER_REPORT_CONFIRMED', values)
  if (amount !== keys.before) return contradictory('DOOM_EFFECT_CONTRADICTORY', values, amount > keys.before)
  const { wonBattles, completedBattles } = report
  if (wonBattles !== 0 || !completedBattles) return unchanged('DOOM_UNCHANGED', values)
  return confirmed('DOOM_SILVER_REPORT_LOST', { ...values, wonBattles, completedBattles })
}

/** The run that the game carries on by itself for the operation. */
export function matchingBackground({
  operation: { runId },
  account,
  context: { background },
}: EffectFacts): (RepeatReport & { runId: string }) | null {
  if (background) return { runId: background.runId, wonBattles: null, completedBattles: null }
  const slot = account.DoomTower.Background
  if (!runId || slot?.RunId !== runId) return null
  return { runId, wonBattles: slot.WonBattles, completedBattles: slot.CompletedBattles }
}

export function demonLordEvidence({ expected, account }: EffectFacts): EffectReading {
  const boss = account.DemonLord
  if (boss.Error !== null) return missing('DEMON_LORD_READ_ABSENT')
  const { periodId: expectedPeriod, pendingChests, resource: keys, ownAttack } = expected
  const period = toIso(boss.StartTimeUtc)
  if (expectedPeriod && !period) return missing('DEMON_PERIOD_UNREAD')
  const periods = expectedPeriod ? { period, expectedPeriod } : {}
  if (expectedPeriod && period && period !== expectedPeriod)
    return contradictory('DEMON_PERIOD_CHANGED', { ...periods, periodAdvanced: period > expectedPeriod })
  if (pendingChests) return chestEvidence(boss.PendingChestDifficultyCount, pendingChests, periods)
  const row = boss.Difficulties.find(difficulty => difficulty.DifficultyId === expected.difficultyId)
  if (!row) return missing('DEMON_DIFFICULTY_ABSENT', periods)
  if (keys?.id !== resource.demonLordKey) return missing('DEMON_RESOURCE_EXPECTATION_MISSING', periods)
  const amount = resourceAmount(account, keys.id)
  if (amount === null) return missing('DEMON_KEY_UNREAD', periods)
  if (!ownAttack) return missing('DEMON_OWN_ATTACK_EXPECTATION_MISSING', periods)
  // Before the first attack of a period there is none to read.
  if (!row.OwnAttack)
    return missing('DEMON_OWN_ATTACK_UNREAD', periods, ownAttack.spentBefore === 0 && amount >= keys.before)
  const { SpentKeys: spent, GivenDamage: damage } = row.OwnAttack
  const facts = { ...periods, amount, spent, damage }
  if (amount <= keys.after && spent >= ownAttack.spentAfter && damage >= ownAttack.damageAfter)
    return confirmed('DEMON_ATTACK_CONFIRMED', facts)
  const isSameAttack = spent === ownAttack.spentBefore && damage === ownAttack.damageBefore
  const isUntouched = isSameAttack && amount >= keys.before
  if (expected.revision !== undefined && row.Revision !== expected.revision)
    return contradictory('DEMON_REVISION_CHANGED', { ...facts, revision: row.Revision }, isUntouched)
  if (isUntouched && amount === keys.before) return unchanged('DEMON_UNCHANGED', facts)
  return contradictory('DEMON_EFFECT_CONTRADICTORY', facts, isUntouched)
}

/** A claim makes the count of difficulties with chests fall. */
function chestEvidence(count: number | null, { before, after }: Change, periods: object): EffectReading {
  const facts = { ...periods, pendingChests: count, chestBefore: before, chestAfter: after }
  if (count === null) return missing('DEMON_CHEST_UNREAD', facts)
  if (after >= before) return missing('DEMON_CHEST_DEBIT_NOT_EXPECTED', facts)
  if (count <= after) return confirmed('DEMON_CHESTS_CONFIRMED', facts)
  return count === before
    ? unchanged('DEMON_CHESTS_UNCHANGED', facts)
    : contradictory('DEMON_CHESTS_CONTRADICTORY', facts, count > before)
}
