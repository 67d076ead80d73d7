import assert from 'node:assert/strict'
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { test } from 'node:test'

test('a script ends with the npm that started it, even when that is killed', { timeout: 30_000 }, async t => {
  const folder = mkdtempSync(join(tmpdir(), 'corvane-run-'))
  t.after(() => rmSync(folder, { recursive: true }))
  writeFileSync(join(folder, 'stay.ts'), 'console.log("stays"); setTimeout(() => {}, 40_000)')
  const script = `'${process.execPath}' scripts/run.mjs '${relative('scripts', join(folder, 'stay'))}'; exit`
  const npm = spawn(
    process.execPath,
    ['-e', `require('node:child_process').spawn('/bin/sh', ['-c', ${JSON.stringify(script)}], { stdio: 'inherit' })`],
    { env: { ...process.env, npm_lifecycle_event: 'start' }, stdio: ['ignore', 'pipe', 'inherit'] },
  )
  assert.equal(String((await once(npm.stdout, 'data'))[0]), 'stays\n')
  npm.kill('SIGKILL')
  // The script holds the output open for as long as it lives.
  await once(npm.stdout, 'close')
})

for (const [what, switches, environment, reason] of [
  ['a mistyped switch', ['--dmeo'], {}, 'Corvane has no switch --dmeo.'],
  ['a switch that npm took for its own', [], { npm_config_demo: 'true' }, 'Switches go behind two dashes'],
] as const)
  test(`${what} starts nothing`, () => {
    const env = { ...process.env, CORVA_BROWSER: '/nowhere', ...environment }
    const start = spawnSync(process.execPath, ['scripts/run.mjs', 'start', ...switches], {
      encoding: 'utf8',
      env,
      timeout: 30_000,
    })
    assert.deepEqual([start.status, start.stdout], [1, ''])
    assert.ok(start.stderr.startsWith(reason), start.stderr)
  })
