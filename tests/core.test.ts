import assert from 'node:assert/strict'
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import { startTestGame } from '../simulator/test-game.ts'
import { Desk, until } from './support/corvane.ts'

let desk: Desk
beforeEach(() => {
  desk = new Desk()
})
afterEach(() => desk.clear())

test('a demo run answers its acceptance script in one line', async () => {
  const run = desk.start(['--demo', desk.acceptance('return null')])
  const { code, stdout, stderr } = await run.end()
  assert.deepEqual([code, stdout.trim(), stderr], [0, 'ACCEPTANCE_RESULT {"mode":"demo","result":null}', ''])
})

test('the page finds exactly the bridge', async () => {
  const survey = `
    const kinds = {}
    for (const [name, member] of Object.entries(api)) (kinds[typeof member] ??= []).push(name)
    return {
      methods: kinds.function.filter(name => !name.startsWith('on')).length,
      subscriptions: kinds.function.filter(name => name.startsWith('on')).sort(),
      flags: kinds.boolean.sort(),
      gallery: api.bannerGallery && Object.keys(api.bannerGallery).sort(),
    }`
  const always = {
    methods: 100,
    subscriptions: ['onDesktopUpdateChanged', 'onMinimizedChanged', 'onPolicySaved'],
    flags: ['developerTools', 'headlessWindow'],
  }
  assert.deepEqual(await desk.inPage(survey), always)
  assert.deepEqual(await desk.inPage(survey, ['--demo', '--dev']), {
    ...always,
    gallery: ['choose', 'connect', 'import', 'list'],
  })
})

test('a look that was chosen a moment before the end is there at the next start', async () => {
  const chosen = '{"heraldry":"orcs","palette":"original"}'
  await desk.inPage(`localStorage.setItem('corva-ui-preferences', '${chosen}'); return null`)
  const look = "return [document.documentElement.dataset.palette, document.querySelector('.window').dataset.surface]"
  assert.deepEqual(await desk.inPage(look), ['original', 'metal'])
})

test('a second copy leaves without a word, an acceptance run with its sentence', async () => {
  const first = desk.start(['--demo', desk.acceptance('await new Promise(() => {})')])
  await until(() => existsSync(join(desk.appData, 'Corvane')), 'the profile')
  await until(async () => (await desk.start(['--demo']).end()).code === 0, 'the lock')
  const second = await desk.start(['--demo']).end()
  assert.deepEqual(second, { code: 0, stdout: '', stderr: '' })
  const third = await desk.start(['--demo', desk.acceptance('return null')]).end()
  assert.deepEqual(third, { code: 1, stdout: '', stderr: 'Acceptance requires the desktop single-instance lock.\n' })
  assert.equal(first.process.exitCode, null)
})

for (const [switches, reason] of [
  [['--acceptance-script='], /^Acceptance requires a script path and cannot run with --smoke\.\n$/],
  [['--smoke', '--acceptance-script=some.js'], /^Acceptance requires a script path and cannot run with --smoke\.\n$/],
  [['--demo', '--dmeo'], /^Corvane has no switch --dmeo\. It has these:\n {2}--demo .*\n {2}--dev .*\n(.+\n){2}$/],
  [['--acceptance-script', 'some.js'], /^Corvane has no switch --acceptance-script\. /],
] as const)
  test(`${switches.join(' ')} is refused before anything is touched`, async () => {
    const { code, stderr } = await desk.start([...switches]).end()
    assert.match(stderr, reason)
    assert.equal(code, 1)
    assert.deepEqual(readdirSync(desk.appData), [])
  })

for (const { name, put, reason } of [
  {
    name: 'corvaferrow-ui',
    put: (path: string) => writeFileSync(path, ''),
    reason: (path: string) => `The old profile path is not a directory: ${path}`,
  },
  {
    name: 'Corvane/instance.lock',
    put: (path: string) => mkdirSync(path, { recursive: true }),
    reason: (path: string) => `${path}: unable to open database file`,
  },
  {
    name: 'Corvane/live-arena-matches',
    put: (path: string) => {
      mkdirSync(dirname(path))
      writeFileSync(path, '')
    },
    reason: () => 'Replay session directory must be a directory',
  },
])
  test(`a profile that ${name} keeps from being used ends the start with its reason`, async () => {
    const path = join(desk.appData, name)
    put(path)
    const { code, stderr } = await desk.start([desk.acceptance('return null')]).end()
    assert.deepEqual([code, stderr], [1, `Corvane profile setup failed: ${reason(path)}\n`])
  })

test('a smoke run presses everything in the window and writes nothing into the profile', async () => {
  mkdirSync(join(desk.appData, 'Corvane'))
  const { code, stdout, stderr } = await desk.start(['--demo', '--smoke']).end()
  const { pressed, errors } = JSON.parse(stdout.match(/^SMOKE_RESULT (.*)$/m)?.[1] ?? '{}')
  assert.deepEqual([errors, code], [[], 0], stderr)
  assert.ok(pressed > 5)
  assert.deepEqual(readdirSync(join(desk.appData, 'Corvane')), [])
})

test('a smoke run presses Start and sends no command to a game', async t => {
  // Any started account would close the offer at once.
  const screens = ['VillageContext', 'VillageHUDContext', 'HeroOfferOverlayContext']
  const game = await startTestGame({ scenario: { clients: { 7001: { screens } } } })
  t.after(() => game.stop())
  const { stdout, stderr } = await desk.start(['--smoke'], game.env).end()
  // On a very busy machine the walk is over before there is an account to start.
  assert.match(stdout, /^SMOKE_RESULT {"pressed":\d+,"errors":\[\]}$/m, stderr)
  assert.deepEqual(game.requests(), [])
})
