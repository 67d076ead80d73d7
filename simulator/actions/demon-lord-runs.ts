/*
 * Simulates a visit to the Demon Lord, which either claims waiting chests or spends one key on one
 * fight. A fight picks a difficulty from the player's policy, reserves an attempt in the ledger,
 * fights, and then writes the result into that same attempt. The attempt id connects the two
 * writes, and the account's `attacks` decide which difficulty comes next.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import type { ActionResults } from '../../app/shared/actions.ts'
import { resource } from '../../app/shared/resources.ts'
import { type DemonLordPolicy, demonLordDefaults } from '../../app/shared/settings/demon-lord.ts'
import { lastMidnight, stamp } from '../../app/shared/time.ts'
import { battle, countDeed, spend } from '../game/deeds.ts'
import { attackDemonLord, type DemonLord, DIFFICULTIES, readDemonLord, topChestDamage } from '../game/demon-lord.ts'
import type { Run } from './run.ts'

const FOLDER = 'CORVA_DEMON_LORD_HISTORY'
const DEMON_LORD = 4
/** Quests count the damage of a battle under this code. */
const DAMAGE = 1
const MOST_FIGHTS = 64

/**
 * `Result` is null from the reservation until the fight is over.
 */
interface Fight {
  Reservation: object & { AttemptId: string }
  Result: object | null
}

/** Takes the chests of an earlier boss; when there are none, spends one key. */
export async function visitDemonLord(run: Run): Promise<ActionResults['demon-lord-daily'] | undefined> {
  const { demonLord } = run.account
  // One call never does both: keys wait for the next visit when there were chests.
  return demonLord.unclaimed.length > 0 ? claimChests(run) : fightDemonLord(run)
}

async function claimChests(run: Run): Promise<undefined> {
  const { demonLord, stock } = run.account
  // Counted first, because `splice(0)` empties the list as the loop starts.
  const count = demonLord.unclaimed.length
  for (const difficulty of demonLord.unclaimed.splice(0)) {
    // The marker file exists only while its chest is being claimed, so a claim cut short leaves it
    // behind. Without a path no marker is kept.
    const attempt = run.file(FOLDER, `chest-${difficulty}.attempt`)
    if (attempt) {
      mkdirSync(dirname(attempt), { recursive: true })
      writeFileSync(attempt, '')
    }
    await run.pass()
    stock.gain(resource.silver, 150_000, run.now)
    // `rmSync` throws for a missing file, so one that vanished during the pause is passed over.
    if (attempt && existsSync(attempt)) rmSync(attempt)
  }
  run.print(`demon-lord-chests: claimed difficulties=${count}`)
}

export async function fightDemonLord(run: Run): Promise<ActionResults['demon-lord-fight'] | undefined> {
  const { account } = run
  const policy = run.policy<DemonLordPolicy>(FOLDER, 'settings.json', demonLordDefaults)
  const { useCumulativeDamage } = policy
  const difficulty = nextDifficulty(account.demonLord, policy)
  if (difficulty === undefined || account.stock.amount(resource.demonLordKey) < 1) {
    run.print(`Demon Lord has no eligible key (${difficulty === undefined ? 'all-targets-met' : 'no-keys'}).`)
    return
  }
  const ledger = run.ledger<Fight[]>(FOLDER, 'demon-lord-fights.json', [])
  // Built and saved before the fight, so that `Revision` shows the state before the attack.
  const Reservation = {
    AccountId: account.id,
    AttemptId: randomUUID(),
    BossPeriod: stamp(account.demonLord.periodStart),
    DayStartUtc: stamp(lastMidnight(run.now)),
    StartedUtc: stamp(run.now),
    Difficulty: difficulty,
    Revision: revisionOf(run, difficulty),
    UseCumulativeDamage: useCumulativeDamage,
  }
  // `slice(-63)` keeps the newest 63 fights and the new one makes 64; with 10 fights all stay and
  // there are 11. The array is changed in place.
  ledger.change(
    fights => void fights.splice(0, fights.length, ...fights.slice(1 - MOST_FIGHTS), { Reservation, Result: null }),
  )
  // If the fight throws, no key is spent and no damage is counted, but the reservation stays with
  // a null result.
  await run.fight()
  spend(account, resource.demonLordKey, 1, run.now)
  const damage = attackDemonLord(account.demonLord, difficulty, account.chance)
  countDeed(account, { ...battle(DEMON_LORD, false), Code: DAMAGE }, damage, run.now)

  const target = topChestDamage(difficulty)
  const cumulativeDamage = account.demonLord.attacks[difficulty]?.GivenDamage ?? damage
  // With a target of 60, fights of 30 and then 40 meet it cumulatively at 70, while the second
  // alone does not.
  const targetMet = (useCumulativeDamage ? cumulativeDamage : damage) >= target
  ledger.change(fights => {
    const fight = fights.find(({ Reservation: { AttemptId } }) => AttemptId === Reservation.AttemptId)
    const result = { Difficulty: difficulty, KeysSpent: 1, Damage: damage, Target: target, TargetMet: targetMet }
    if (fight) fight.Result = { ...result, Reviewed: false }
  })
  return { difficulty, keysSpent: 1, damage, target, targetMet, ...(useCumulativeDamage && { cumulativeDamage }) }
}

/** The first difficulty in the player's order that has not had its key, or not yet its damage. */
function nextDifficulty({ attacks }: DemonLord, policy: DemonLordPolicy): number | undefined {
  const { difficultyOrder, disabledDifficulties, useCumulativeDamage } = policy
  // Cumulative mode ignores the player's order and goes from the highest number down: 3, 5, 4
  // becomes 5, 4, 3. The copy protects the policy's own array from `sort`.
  const order = useCumulativeDamage ? [...difficultyOrder].sort((a, b) => b - a) : difficultyOrder
  return order.find(difficulty => {
    const damage = attacks[difficulty]?.GivenDamage ?? 0
    // Otherwise any damage at all finishes a difficulty, so each gets one key however weak the
    // fight was.
    const isDone = useCumulativeDamage ? damage >= topChestDamage(difficulty) : damage > 0
    return DIFFICULTIES.includes(difficulty) && !disabledDifficulties.includes(difficulty) && !isDone
  })
}

function revisionOf({ account, now }: Run, difficulty: number): number {
  const { Difficulties } = readDemonLord(account.demonLord, account.stock, now)
  return Difficulties.find(({ DifficultyId }) => DifficultyId === difficulty)?.Revision ?? 0
}
