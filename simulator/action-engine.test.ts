import assert from 'node:assert/strict'
import { type ChildProcess, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { after, before, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { resource } from '../app/shared/resources.ts'
import { HOUR_MS } from '../app/shared/time.ts'
import type { ActionFault } from './scenario.ts'
import { startTestGame, type TestGame } from './test-game.ts'

const PID = 7001
const ACCOUNT = 70_001
const STARTED = '2026-11-24T08:00:00.1234567Z'

let game: TestGame
let env: NodeJS.ProcessEnv

before(async () => {
  const clients = { 7001: { startedUtc: STARTED }, 7002: { startedUtc: STARTED } }
  game = await startTestGame({ clients: 3, champions: 40, scenario: { stepMs: 1, clients } })
  env = { ...process.env, ...game.env }
})
after(() => game.stop())

function requestFor(action: string, facts: object = {}) {
  return JSON.stringify({ version: 1, pid: PID, accountId: ACCOUNT, action, ...facts, startedUtc: STARTED })
}

function runOnce(input: string) {
  const { status, signal, stdout } = spawnSync(game.env.CORVA_ENGINE_EXE_PATH as string, ['--desktop-action'], {
    env,
    input,
    encoding: 'utf8',
  })
  return { exit: status ?? signal, stdout }
}

/** A resident host that answers one request after the other. */
function startHost() {
  const args = ['--action-host', String(PID), '--observer-port', '4000']
  const host = spawn(game.env.CORVA_ENGINE_EXE_PATH as string, args, { env })
  const output = { text: '' }
  host.stdout.on('data', data => {
    output.text += data
  })
  const ended = once(host, 'close')
  const saying = async (end: string) => {
    while (!output.text.includes(end))
      await Promise.race([once(host.stdout, 'data'), ended.then(() => assert.fail(output.text))])
    const said = output.text
    output.text = ''
    return said
  }
  return { host: host as ChildProcess, ended, saying, write: (text: string) => host.stdin.write(text) }
}

test('one host carries out action after action; the first may come before it is ready', async () => {
  const { host, ended, saying, write } = startHost()
  write(`${requestFor('return-bastion')}\n`)
  assert.equal(await saying('RESULT 0\n'), `ACTION_HOST_READY ${PID}\nACTION_HOST_RESULT 0\n`)
  const before = await game.account(ACCOUNT)
  write(`${requestFor('summon-champions')}\n`)
  const [, outcome] = /outcome\|(.*)\nACTION_HOST_RESULT 0\n$/.exec(await saying('RESULT 0\n')) ?? []
  const { action, result } = JSON.parse(outcome as string)
  assert.deepEqual([action, result.countCollected, result.countRequired], ['summon-champions', 3, 3])
  const after = await game.account(ACCOUNT)
  assert.equal(after.shards.mystery, before.shards.mystery - 3)
  assert.equal(after.champions.length, 43)
  assert.equal(after.quests.find(quest => quest.QuestId === result.questId)?.StateId, 30)
  assert.deepEqual(
    game.requests(PID).map(({ carrier, text }) => [carrier, text]),
    ['return-bastion', 'summon-champions'].map(name => ['host', `${requestFor(name)}\n`]),
  )
  host.stdin?.end()
  assert.deepEqual(await ended, [0, null])
})

test('an action ends with its engine', async () => {
  game.change({ stepMs: HOUR_MS })
  const { host, ended, saying, write } = startHost()
  await saying('READY')
  const { gemMineEmptiedAt } = await game.account(ACCOUNT)
  const count = (event: string) => game.log().filter(line => line.event === event).length
  write(`${requestFor('gem-mine')}\n`)
  while (count('action') === count('report')) await wait(10)
  host.kill('SIGKILL')
  await ended
  while (count('action') > count('report')) await wait(10)
  game.change({ stepMs: 1 })
  assert.equal((await game.account(ACCOUNT)).gemMineEmptiedAt, gemMineEmptiedAt)
})

test('a battle goes on without its engine, and ends', async () => {
  game.change({ accounts: { [ACCOUNT]: { stock: { [resource.demonLordKey]: 2 } } } })
  const { ended, saying, write } = startHost()
  await saying('READY')
  // The first visit takes the chests of the boss before.
  if ((await game.account(ACCOUNT)).demonLord.unclaimed.length > 0) {
    write(`${requestFor('demon-lord-daily')}\n`)
    await saying('RESULT 0\n')
  }
  // A battle takes five steps.
  game.change({ stepMs: 600 })
  game.spoil({ account: ACCOUNT, diesAfterMs: 50 })
  write(`${requestFor('demon-lord-daily')}\n`)
  assert.deepEqual(await ended, [null, 'SIGKILL'])
  const keys = async () => (await game.account(ACCOUNT)).stock[resource.demonLordKey]
  assert.equal(await keys(), 2)
  while ((await keys()) === 2) await wait(50)
  game.change({ stepMs: 1 })
  assert.equal(await keys(), 1)
})

const refusals: [why: string, input: string][] = [
  ['another game process', requestFor('gem-mine').replace(STARTED, '2026-11-24T08:00:00Z')],
  ['another account', requestFor('gem-mine').replace(String(ACCOUNT), '70002')],
  ['a member of another action', requestFor('gem-mine', { questId: 5 })],
  ['a version that does not fit', requestFor('gem-mine').replace('"version":1', '"version":2')],
  ['what the engine is never told', requestFor('gem-mine', { sessionId: 'a' })],
]
test('a request that the engine must not get is refused with code 2', () => {
  for (const [why, input] of refusals) assert.equal(runOnce(input).exit, 2, why)
  assert.equal(runOnce(requestFor('gem-mine')).exit, 0)
})

const ACTION = 'summon-champions'
const OUTCOME = `desktop-action: outcome\\|{"action":"${ACTION}",`
const refused = { code: 'A_B', message: 'No.' }

/** How each fault ends a one-shot engine, what that prints, and how many shards both accounts have opened by then. */
const faults: [fault: ActionFault, exit: number | string, prints: string, opened: number[]][] = [
  [{ exit: 3 }, 3, '^$', [0, 0]],
  [{ exit: 3, error: refused }, 3, `^${OUTCOME}"error":{"code":"A_B","message":"No."}}\n$`, [0, 0]],
  [{ channel: refused }, 3, '^desktop-action: channel-control\\|{"action":"summon-champions","error":{.*}}\n$', [0, 0]],
  [{ effect: 'none' }, 0, `^summon: .*\n${OUTCOME}"result":{"state":"complete",.*\n$`, [0, 0]],
  [{ effect: 'none', report: 'dies' }, 'SIGKILL', '^summon: .*\n$', [0, 0]],
  [{ effect: 'none', report: 'half' }, 0, `^summon: .*\n${OUTCOME}"result"[^\n}]*$`, [0, 0]],
  [{ effect: 'none', report: 'twice' }, 0, `^summon: .*\n(${OUTCOME}"result".*\n){2}$`, [0, 0]],
  [{ effect: 'none', exit: 1, prints: 'One line.' }, 1, '^One line.\n', [0, 0]],
  [{ effect: 'elsewhere' }, 0, `${OUTCOME}"result"`, [0, 3]],
  [{ effect: 'late', effectAfterMs: HOUR_MS }, 0, `${OUTCOME}"result"`, [0, 3]],
]
test('a run goes wrong in the way that was asked for, once', async () => {
  const countShards = () => Promise.all([70_002, 70_003].map(async id => (await game.account(id)).shards.mystery))
  const before = await countShards()
  let endFault = () => {}
  for (const [fault, exit, prints, opened] of faults) {
    endFault = game.spoil({ action: ACTION, ...fault })
    const run = runOnce(requestFor(ACTION, { pid: 7002, accountId: 70_002 }))
    assert.deepEqual(
      [run.exit, await countShards()],
      [exit, before.map((count, index) => count - (opened[index] ?? 0))],
    )
    assert.match(run.stdout, new RegExp(prints))
  }
  // The last one's effect shows as soon as its fault is over.
  endFault()
  while ((await countShards())[0] === before[0]) await wait(10)
  assert.equal((await countShards())[0], (before[0] ?? 0) - 3)
  game.spoil({ losesClient: true })
  assert.equal(runOnce(requestFor('gem-mine', { pid: 7002, accountId: 70_002 })).exit, 1)
  assert.equal(runOnce(requestFor('gem-mine', { pid: 7002, accountId: 70_002 })).exit, 2)
})
