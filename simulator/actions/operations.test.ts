/*
 * Checks that the core judges rightly, from what the game shows, whether an operation did its
 * work. The usual order is to reserve the operation, play the action, and then ask for a verdict.
 * The helpers keep the runs and take new snapshots of the client, which the core's reconciliation
 * compares with the reservation. Other tests hold an action's effect back, or let its engine fail,
 * and look at what becomes of the account and of the verdict.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { reconcileAccount, reconcileRun } from '../../app/core/reconciliation/action-reconciliation.ts'
import { operationReservation } from '../../app/core/runs/operation-baselines.ts'
import type { OperationRecord } from '../../app/core/runs/operation-record.ts'
import { OutputLines } from '../../app/core/runs/output-lines.ts'
import { testRun } from '../../app/core/runs/test-runs.ts'
import type { ActionRun } from '../../app/shared/action-runs.ts'
import { type ActionName, BACKGROUND_STARTS, OPERATION_ACTIONS } from '../../app/shared/actions.ts'
import { resource } from '../../app/shared/resources.ts'
import { classicArenaDefaults } from '../../app/shared/settings/classic-arena.ts'
import { HOUR_MS, MINUTE_MS, stamp } from '../../app/shared/time.ts'
import type { ActionFault } from '../scenario.ts'
import { readClient } from '../snapshot.ts'
import type { EngineRequest } from './engine-request.ts'
import { ACCOUNT, playGame } from './test-play.ts'

const NOON = Date.UTC(2026, 10, 26, 12)
const SESSION = 'activation'
const stock = {
  [resource.energy]: 500,
  [resource.silver]: 5_000_000,
  [resource.classicToken]: 3,
  [resource.tagToken]: 3,
  [resource.demonLordKey]: 2,
}
/**
 * The same facts go into the reservation and into the request that is played, so both speak of the
 * same policy. One battle is the limit for the classic arena.
 */
const facts: Partial<Record<ActionName, Partial<EngineRequest>>> = {
  'classic-arena-farm': { arenaPolicy: { ...classicArenaDefaults, maxOpponentTeamPower: 900_000, battleLimit: 1 } },
  'tag-arena-farm': { tagArenaPolicy: { maxOpponentTeamPower: 9_000_000, tokenReserve: 0, stopAfterLoss: false } },
}

/** The game and the core's books about what it was asked to do. */
function playWithBooks() {
  const play = playGame(NOON, stock)
  play.world.scenario = { ...play.world.scenario, stepMs: 1 }
  const runs: ActionRun[] = []
  const look = () => readClient(play.client(), play.world.now)

  async function run(action: ActionName, operation?: OperationRecord): Promise<ActionRun> {
    // The run starts a second later than a reservation made just before it.
    play.world.now += 1000
    const { operationId, target } = operation ?? {}
    const targetStageId = target?.stageId ?? null
    const row = testRun({
      accountId: ACCOUNT,
      pid: 7,
      action,
      operationId,
      targetStageId,
      startedAt: stamp(play.world.now),
    })
    // Only a run with an operation is tied to one; the rewards run in the background test has
    // none.
    const lines = new OutputLines(row, operation ? { operation, bindRun: () => {} } : null, () => play.world.now)
    const { exit, lines: said, closing } = await play.act(action, { ...facts[action], botSession: SESSION })
    // The closing line, if there is one, has to be read last, after all that the engine printed.
    for (const line of [...said, ...(closing ? [closing] : [])])
      lines.absorb({ from: 'stdout', text: `${line}\n`, line })
    const outcome = lines.outcome ? { outcome: lines.outcome } : {}
    // A failed exit does not prove that nothing happened in the game, so the run counts as
    // uncertain and the verdict is left to reconciliation.
    const status = exit === 0 ? 'succeeded' : 'uncertain'
    Object.assign(row, { status, exitCode: exit, finishedAt: stamp(play.world.now), ...outcome })
    // The order of this list matters: judge takes the last row for the run that has just ended.
    runs.push(row)
    return row
  }

  // The snapshot taken here is what the game is later compared with, so this has to be called
  // before the action is played.
  function reserve(action: ActionName): OperationRecord {
    const request = { pid: 7, sessionId: 'session', accountId: ACCOUNT, action, ...facts[action] }
    const now = stamp(play.world.now)
    return {
      ...operationReservation({ request, snapshot: look(), now: play.world.now, botSession: SESSION }),
      operationId: action,
      accountId: ACCOUNT,
      status: 'submitted',
      submittedAt: now,
      finishedAt: null,
      verdict: null,
      evidence: null,
      runId: null,
      createdAt: now,
      updatedAt: now,
    }
  }

  /** What the core thinks of an operation by now. */
  function judge(operation: OperationRecord, row: ActionRun): string {
    const books = { snapshot: look(), botSession: SESSION, arenaHistory: [], now: stamp(play.world.now) }
    const atEnd = reconcileRun(operation, { run: row, ...books })
    // A pending verdict stands while the row is the newest run. Once another run has followed, the
    // operation is judged again as one that waits for its background run.
    if (atEnd.verdict !== 'pending-game' || runs.at(-1) === row) return atEnd.verdict
    return judgeLater({ ...operation, status: 'pending-game', runId: row.background?.runId ?? null })
  }

  /** What the core thinks of an operation whose run has long been over. */
  function judgeLater(operation: OperationRecord): string {
    const books = { snapshot: look(), botSession: SESSION, arenaHistory: [], now: stamp(play.world.now) }
    const pass = { accountId: ACCOUNT, operations: [operation], runs, sessionRuns: runs, hasProcess: false, ...books }
    // No patch, or one without a verdict, means that the core has not decided, and reads as open.
    return reconcileAccount(pass).patches[0]?.patch.verdict ?? 'open'
  }

  return { ...play, run, reserve, judge, judgeLater }
}

for (const action of OPERATION_ACTIONS)
  test(`the core finds in the game what ${action} was to change`, async () => {
    const { account, run, reserve, judge } = playWithBooks()
    account().doomTower.passed[2].floors = 25
    account().demonLord.unclaimed = []
    const operation = reserve(action)
    const row = await run(action, operation)
    // These actions only start something that goes on in the game. The first verdict is therefore
    // pending; the rewards run then ends the wait, and by being newer it also sends judge the
    // other way.
    if (BACKGROUND_STARTS.has(action)) {
      assert.equal(judge(operation, row), 'pending-game')
      await run('multibattle-rewards')
    }
    assert.equal(judge(operation, row), 'confirmed')
  })

test('what shows late leaves alone what was done meanwhile, and is paid in addition', async () => {
  const { world, act, account, endFaults } = playGame(NOON, stock)
  account().demonLord.unclaimed = []
  world.scenario = { ...world.scenario, faults: { slow: { effect: 'late', effectAfterMs: HOUR_MS } } }
  await act('demon-lord-daily')
  await act('loyalty-reward')
  await act('demon-lord-daily')
  // Only the first attack is held back. The gift and the second attack show at once, so one of the
  // two keys is left.
  assert.deepEqual([account().stock.amount(resource.demonLordKey), account().gifts.loyalty], [1, false])
  await endFaults()
  // The late attack takes its own key from what is there now, 1 - 1 = 0, and does not put back the
  // older state of the gift.
  assert.deepEqual([account().stock.amount(resource.demonLordKey), account().gifts.loyalty], [0, false])
  assert.equal(account().stock.spent[resource.demonLordKey], 2)
  assert.deepEqual(Object.values(account().battles), [2])
})

test('work of yesterday that shows after midnight leaves the quests of today alone', async () => {
  const { world, act, account, endFaults } = playGame(NOON, stock)
  world.scenario = { ...world.scenario, faults: { slow: { effect: 'late', effectAfterMs: HOUR_MS } } }
  await act('summon-champions')
  // Noon and 13 hours make one o'clock in the morning of the next day, so the summoning lands on
  // another day than it was played.
  world.now += 13 * HOUR_MS
  const states = () => account().quests.map(({ QuestId, StateId }) => [QuestId, StateId])
  // The states are read after midnight but before the late effect, so any change by yesterday's
  // work would show.
  const today = states()
  const champions = account().champions.length
  await endFaults()
  assert.ok(account().champions.length > champions)
  assert.deepEqual(states(), today)
})

/**
 * At once every accident is unknown, since the engine failed and the game shows no attack. Later
 * the game decides: an attack that shows confirms the operation, and an unchanged account retires
 * it. An attack made for another account looks the same from here as none.
 */
const accidents: [effect: ActionFault['effect'], atOnce: string, later: string][] = [
  ['late', 'unknown', 'confirmed'],
  ['none', 'unknown', 'retired'],
  ['elsewhere', 'unknown', 'retired'],
  // A key is gone, and no attack shows for it.
  ['cost', 'unknown', 'unknown'],
]

for (const [effect, atOnce, later] of accidents)
  test(`an attack whose engine fails, with the effect "${effect}", is ${atOnce}, then ${later}`, async () => {
    const { world, account, run, reserve, judge, judgeLater, endFaults } = playWithBooks()
    const { accounts } = world.scenario
    // The second account has a higher id, because the effect "elsewhere" plays for the first
    // account above this one. Without it the action would go to a copy.
    world.scenario = {
      ...world.scenario,
      accounts: { ...accounts, [ACCOUNT + 1]: { name: 'Other', level: 60, champions: 80, stock } },
      faults: { accident: { effect, effectAfterMs: HOUR_MS, exit: 1 } },
    }
    account().demonLord.unclaimed = []
    const operation = reserve('demon-lord-daily')
    const row = await run('demon-lord-daily', operation)
    assert.equal(judge(operation, row), atOnce)
    await endFaults()
    world.now += 4 * MINUTE_MS
    // Four minutes after the faults have ended are too few to retire the operation; the fifth is
    // enough. Until then an effect might still show.
    if (later === 'retired') assert.equal(judgeLater(operation), 'unknown')
    world.now += MINUTE_MS
    assert.equal(judgeLater(operation), later)
  })
