import assert from 'node:assert/strict'
import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { after, before, test } from 'node:test'
import type { SnapshotEnvelope } from '../app/shared/snapshot/snapshot.ts'
import type { Departure } from './scenario.ts'
import { startTestGame, type TestGame } from './test-game.ts'

let game: TestGame
let env: NodeJS.ProcessEnv

before(async () => {
  game = await startTestGame({ clients: 4, champions: 2048 })
  env = { ...process.env, ...game.env }
})
after(() => game.stop())

function engine(args: (string | number)[], input?: string) {
  const { status, stdout, stderr } = spawnSync(game.env.CORVA_ENGINE_EXE_PATH as string, args.map(String), {
    env,
    input,
    encoding: 'utf8',
  })
  return { exit: status, stdout, stderr }
}

function startObserver(pid: number): ChildProcess {
  return spawn(game.env.CORVA_ENGINE_EXE_PATH as string, ['--observe', String(pid)], { env })
}

async function observe(pid: number) {
  const observer = startObserver(pid)
  const [line] = await once(observer.stdout as NonNullable<ChildProcess['stdout']>, 'data')
  const port = /^HOST_READY (\d+)\n$/.exec(String(line))?.[1]
  const read = (leg: string) => fetch(`http://127.0.0.1:${port}/api/clients/${pid}/${leg}`)
  const readState = async () => ((await (await read('state')).json()) as SnapshotEnvelope).state
  return { observer, read, readState }
}

test('the listing shows the clients that run now', () => {
  const list = () => {
    const listing = execFileSync('tasklist', ['/FO', 'CSV', '/NH'], { env, encoding: 'utf8', stdio: 'pipe' })
    return listing.split('\r\n').length - 1
  }
  assert.equal(list(), 4)
  game.change({ clients: { 7004: null } })
  assert.equal(list(), 3)
  game.change({ answers: { tasklist: { complains: 'ERROR: Access is denied.', exit: 1 } } })
  assert.throws(list, /Access is denied/)
  game.change({ answers: null })
})

test('an observer serves its client, departs as the scenario says and ends with it', async () => {
  const { observer, read, readState } = await observe(7001)
  assert.equal((await readState()).Account?.AccountId, 70_001)

  // All that the engine stamps goes by the clock of the machine, also where that is wrong.
  game.change({ clockErrorMs: 3_600_000 })
  const { captured_utc, state } = (await (await read('state')).json()) as SnapshotEnvelope
  assert.equal(state.Account?.ArenaInbox.AsOfUtc, captured_utc)
  game.change({ clockErrorMs: 0 })

  game.change({ clients: { 7001: { answers: { state: { status: 500, body: 'no JSON' } } } } })
  assert.deepEqual([(await read('state')).status, await (await read('state')).text()], [500, 'no JSON'])
  game.change({ clients: { 7001: { answers: { state: { status: null, body: null } } } } })
  assert.deepEqual([(await read('state')).status, await (await read('state')).text()], [200, 'null'])
  game.change({ clients: { 7001: { answers: { state: null } } } })
  game.change({ clients: { 7001: { answers: { state: { set: { 'state.Pid': 5 } } } } } })
  assert.equal((await readState()).Pid, 5)
  game.change({ clients: { 7001: { answers: { state: { breaks: true } } } } })
  await assert.rejects(read('state').then(reply => reply.text()))
  game.change({ clients: { 7001: { answers: { state: { breaks: null, afterMs: 150 } } } } })
  const asked = performance.now()
  assert.equal((await read('state')).status, 200)
  assert.ok(performance.now() - asked >= 149)

  const ended = once(observer, 'exit')
  game.change({ clients: { 7001: null } })
  assert.deepEqual(await ended, [0, null])
  game.change({ clients: { 7001: { account: 70_001 } } })
})

const failingStarts: { departure: Departure; prints: string; exit: number | null }[] = [
  { departure: { exit: 3 }, prints: '', exit: 3 },
  { departure: { prints: 'HOST_READY 0', exit: 0 }, prints: 'HOST_READY 0\n', exit: 0 },
  { departure: { prints: 'HOST_READY 0' }, prints: 'HOST_READY 0\n', exit: null },
  { departure: { never: true }, prints: '', exit: null },
]
test('an observer can fail to start in every way', async () => {
  for (const { departure, prints, exit } of failingStarts) {
    game.change({ clients: { 7002: { answers: null } } })
    game.change({ clients: { 7002: { answers: { observe: departure } } } })
    const observer = startObserver(7002)
    let printed = ''
    observer.stdout?.on('data', data => {
      printed += data
    })
    if (exit === null) setTimeout(() => observer.kill(), 500)
    assert.deepEqual([(await once(observer, 'close'))[0], printed], [exit, prints])
  }
  game.change({ clients: { 7002: { answers: null } } })
})

test('gear that was captured passes the check, on any length of input', () => {
  const { heroTypes, teams } = JSON.parse(engine(['--squad-gear-inspect', 7002, 70_002, 'iron-twins']).stdout)
  assert.equal(teams[0].id, '1101')
  const { teams: arenaTeams } = JSON.parse(engine(['--squad-gear-inspect', 7002, 70_002, 'classic-arena']).stdout)
  assert.deepEqual([teams[0].heroIds.length, arenaTeams[0].heroIds.length], [5, 4])
  const heroIds = Object.keys(heroTypes)
  const { members } = JSON.parse(engine(['--squad-gear-capture', 7002, 70_002, heroIds.join(',')]).stdout)
  assert.deepEqual(members.map((member: { heroId: number }) => String(member.heroId)).sort(), [...heroIds].sort())
  const check = JSON.parse(engine(['--squad-gear-validate', 7002, 70_002, 'farming'], JSON.stringify(members)).stdout)
  assert.deepEqual([check.champions, check.items, check.issues], [2048, 2048 * 9, []])
  assert.deepEqual(engine(['--squad-gear-capture', 7002, 70_002, '1']), {
    exit: 1,
    stdout: '',
    stderr: 'A champion is no longer in the roster.\n',
  })
})

test('a reviewed low damage is marked in the ledger, once', () => {
  const folder = mkdtempSync(join(tmpdir(), 'corvane-ledger-'))
  const ledger = join(folder, '70002.demon-lord-fights.json')
  const result = { Difficulty: 5, KeysSpent: 1, Damage: 10, Target: 20, TargetMet: false, Reviewed: false }
  writeFileSync(ledger, JSON.stringify([{ Reservation: { AccountId: 70_002 }, Result: result }]))
  const review = () => engine(['--demon-lord-review', 7002, 70_002, 5, folder]).exit
  assert.deepEqual([review(), review()], [0, 1])
  assert.equal(JSON.parse(readFileSync(ledger, 'utf8'))[0].Result.Reviewed, true)
  assert.equal(JSON.parse(readFileSync(join(folder, '70002.demon-lord-review.json'), 'utf8')).difficulty, 5)
  rmSync(folder, { recursive: true })
})

test('a terminated client leaves the listing; another process behind its id is left alone', async () => {
  const { observer, readState } = await observe(7003)
  const { StartedUtc } = await readState()
  assert.equal(engine(['--terminate-raid', 7003, '2020-01-01T00:00:00Z']).exit, 1)
  const ended = once(observer, 'exit')
  assert.equal(engine(['--terminate-raid', 7003, String(StartedUtc)]).exit, 0)
  assert.deepEqual(await ended, [0, null])
  assert.doesNotMatch(execFileSync('tasklist', { env, encoding: 'utf8' }), /7003/)
})

test('nothing of a game outlives the process that started it, whatever way that ends', async () => {
  const starter = `
    import { spawn } from 'node:child_process'
    import { startTestGame } from '${new URL('test-game.ts', import.meta.url)}'
    const { env } = await startTestGame()
    const options = { env: { ...process.env, ...env }, stdio: ['ignore', 'pipe', 'inherit'] }
    const observer = spawn(env.CORVA_ENGINE_EXE_PATH, ['--observe', '7001'], options)
    observer.stdout.once('data', () => console.log(env.CORVA_ENGINE_EXE_PATH))`
  const core = spawn(process.execPath, ['--input-type=module', '--eval', starter])
  const [enginePath] = await once(core.stdout, 'data')
  core.kill('SIGKILL')
  // The observer and the game hold the same standard error, which closes with the last of them.
  await once(core, 'close')
  assert.equal(existsSync(dirname(dirname(String(enginePath)))), false)
})
