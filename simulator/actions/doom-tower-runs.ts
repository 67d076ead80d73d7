/*
 * Runs the Doom Tower actions: climbing, repeating a beaten boss, clearing a secret room and
 * looking at the map. Climbs and repeats go to the game through `handOff` and leave a pending
 * ledger entry that a later pickup completes by run id. A boss on the next floor and a secret room
 * are fought at once, with the key spent and the progress recorded here. Checks for targets, keys
 * and uncollected runs come before any screen is opened or key spent.
 */
import { resource } from '../../app/shared/resources.ts'
import { doomTowerDefaults } from '../../app/shared/settings/doom-tower.ts'
import { lastMidnight, stamp, utcDay } from '../../app/shared/time.ts'
import { uncollectedBattles } from '../game/background.ts'
import { spend } from '../game/deeds.ts'
import { type Difficulty, hasBoss, nextFloors, openRoom, repeatableBoss, stageOf } from '../game/doom-tower.ts'
import { handOff, towerLedger } from './background-battles.ts'
import { ActionFailure, NothingDone, type Run } from './run.ts'

const FOLDER = 'CORVA_DOOM_TOWER_HISTORY'
const MOST_REPEATS = 10

/** Beats the next boss, or has the game climb to it, as far as the gold keys go. */
export async function climb(run: Run): Promise<void> {
  const { account } = run
  const { difficultyOrder } = run.policy(FOLDER, 'policy.json', doomTowerDefaults)
  // The saved order may be null, which is passed on as undefined.
  const next = nextFloors(account.doomTower, (difficultyOrder ?? undefined) as Difficulty[] | undefined)
  const keys = account.stock.amount(resource.doomTowerGoldKey)
  // Asked before the keys, so a finished tower is reported as complete even when no keys are left.
  if (!next) throw new NothingDone('DOOM_TOWER_COMPLETE', 'Both difficulties are complete.')
  if (keys < 1) throw new NothingDone('DOOM_TOWER_NO_KEYS', 'There are no gold keys.')
  refuseUncollected(run)
  const { difficulty } = next
  // One gold key per floor, and a partial climb is fine: four floors ahead and two keys give the
  // first two floors.
  const floors = next.floors.slice(0, keys)
  const stageIds = floors.map(floor => stageOf(difficulty, floor))
  const place = `stage=${stageIds[0]} difficulty=${difficulty} expectedKeys=${floors.length}`
  await run.onScreens(['DoomTowerMapContext', 'DoomTowerHUDContext'], () => run.pass())
  // The checks above leave at least one floor, so the first entry exists. Only that floor is
  // tested: after nine passed floors the tenth holds a boss and is fought here for one key,
  // whatever else is in stock.
  if (hasBoss(floors[0] as number)) {
    await run.fight()
    spend(account, resource.doomTowerGoldKey, 1, run.now)
    // Only this direct win raises the floor count here; the branch below hands over its floors
    // without marking them as passed.
    account.doomTower.passed[difficulty].floors++
    run.summary('doom-tower-boss', { result: 'cleared', stageId: stageIds[0], difficulty, observedSpend: 1 })
    return run.print(`doom-tower-block: status=boss-cleared ${place} observedSpend=1`)
  }
  const { runId } = handOff(run, { kind: 'climb', stageIds, difficulty, periodId: keyGrantPeriod(run) })
  // Written after `handOff`, which creates the run id. The file has to be the one that `settle`
  // opens for the same kind, or the entry would stay pending.
  openEntry(run, 'doom-tower-blocks.json', runId, stageIds)
  run.print(`doom-tower: background handed off run=${runId} stage=${stageIds[0]}`)
  run.print(`doom-tower-block: status=background-handed-off ${place} run=${runId} observedSpend=-`)
}

/** Has the game fight a beaten boss again and again. */
export async function repeatBoss(run: Run): Promise<void> {
  const { account } = run
  const saved = run.policy(FOLDER, 'policy.json', { silverTargets: null as number[] | null })
  const boss = repeatableBoss(account.doomTower, saved.silverTargets)
  if (!boss) throw new NothingDone('DOOM_TOWER_SILVER_TARGET_ABSENT', 'No boss can be fought again.')
  // Each repeat takes two silver keys: 7 keys give three battles and leave one key, and 50 keys
  // still give only ten battles.
  const battles = Math.min(MOST_REPEATS, Math.floor(account.stock.amount(resource.doomTowerSilverKey) / 2))
  // Too few keys end the action with a status line and no error. This comes before the check for
  // uncollected runs, so it is reported even while one is waiting.
  if (battles === 0) return run.print('doom-tower-block: status=silver-no-keys')
  refuseUncollected(run)
  await run.onScreens(['DoomTowerMapContext', 'DoomTowerHUDContext'], () => run.pass())
  const { difficulty, floor } = boss
  const stageIds = Array.from({ length: battles }, () => stageOf(difficulty, floor))
  const { runId } = handOff(run, { kind: 'bosses', stageIds, difficulty, periodId: keyGrantPeriod(run) })
  openEntry(run, 'doom-tower-silver.json', runId, stageIds)
  run.print(
    `doom-tower-silver: background handed off run=${runId} stage=${stageIds[0]} multiplier=2 ` +
      `battles=${battles} expectedKeys=${2 * battles}`,
  )
}

/**
 * A room adds one row to `days` and one to `attempts` each time it is tried.
 */
interface RoomLedger {
  days: { utcDay: string; stageId: number; difficulty: number }[]
  attempts: { atUtc: string }[]
  rooms: { stageId: number; defeats: number; latchedUtc: string | null }[]
}

/** Tries the first open secret room, whose key is spent when it is cleared. */
export async function enterSecretRoom(run: Run): Promise<void> {
  const { account } = run
  const room = openRoom(account.doomTower)
  if (!room) throw new NothingDone('DOOM_TOWER_ROOM_NO_CANDIDATE', 'No secret room is open.')
  // One silver key is enough here, while a boss repeat needs two.
  if (account.stock.amount(resource.doomTowerSilverKey) < 1)
    throw new NothingDone('DOOM_TOWER_ROOM_KEYS_INSUFFICIENT', 'There are no silver keys.')
  const { stageId, difficulty } = room
  const ledger = run.ledger<RoomLedger>(FOLDER, 'doom-tower-rooms.json', { days: [], attempts: [], rooms: [] })
  // Noted before the fight, so an attempt that throws midway is still on record, although its key
  // is not spent.
  ledger.change(({ days, attempts }) => {
    days.push({ utcDay: utcDay(run.now), stageId, difficulty })
    attempts.push({ atUtc: stamp(run.now) })
  })
  await run.fight()
  spend(account, resource.doomTowerSilverKey, 1, run.now)
  // The moment of the victory is what marks this room as cleared.
  account.doomTower.passed[difficulty].rooms[room.room] = run.now
  const result = { result: 'won', expectedKeys: 1, observedSpend: 1 }
  run.summary('doom-tower-room', { account: account.id, stageId, difficulty, ...result })
  run.print(
    `doom-tower-rooms: status=room-won stage=${stageId} difficulty=${difficulty} expectedKeys=1 observedSpend=1`,
  )
}

/** Looks at what the tower shows; whatever is settled there needs nothing more. */
export async function reconcileTower(run: Run): Promise<void> {
  await run.onScreens(['DoomTowerMapContext', 'DoomTowerHUDContext'], () => run.pass())
  run.print('doom-tower-reconcile: settled')
}

function refuseUncollected({ account }: Run): void {
  // `handOff` would replace the waiting record, so `climb` and `repeatBoss` both stop here first.
  // This is an `ActionFailure`, unlike the `NothingDone` thrown when there is simply nothing to
  // do.
  if (uncollectedBattles(account))
    throw new ActionFailure(
      'NAV_PRECONDITION_UNMET',
      'An uncollected background report exists; reconcile it before Doom Tower work',
    )
}

function keyGrantPeriod({ now }: Run): string {
  // All moments of one day give the same period, namely its starting midnight.
  return stamp(lastMidnight(now))
}

function openEntry(run: Run, file: Parameters<typeof towerLedger>[1], runId: string, stageIds: number[]): void {
  towerLedger(run, file).change(ledger => {
    // The nulls are filled in by `settleTower`, which looks the entry up by `runId`.
    ledger.entries.push({
      status: 'pending',
      runId,
      stageId: stageIds[0] as number,
      observedSpend: null,
      completedDayId: null,
    })
  })
}
