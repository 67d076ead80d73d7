import assert from 'node:assert/strict'
import { execFile } from 'node:child_process'
import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { promisify } from 'node:util'

const runFile = promisify(execFile)
const folder = mkdtempSync(join(tmpdir(), 'corvane-package-'))
after(() => rmSync(folder, { recursive: true }))
before(() => runFile(process.execPath, ['scripts/run.mjs', 'package']))

test('the installed build for Linux starts from wherever it lies', async () => {
  // Out of reach of the checkout's packages.
  const build = join(folder, 'Corvane build')
  cpSync('build/corvane-linux', build, { recursive: true })
  const script = join(folder, 'script.js')
  writeFileSync(script, 'return null')
  const environment = { ...process.env, XDG_CONFIG_HOME: join(folder, 'config'), XDG_CACHE_HOME: join(folder, 'cache') }
  const { stdout } = await runFile(join(build, 'corvane'), ['--demo', `--acceptance-script=${script}`], {
    cwd: folder,
    env: environment,
  })
  assert.match(stdout, /^ACCEPTANCE_RESULT \{"mode":"demo","result":null\}$/m)
})

test('the installed build for Windows has its own runtime, which opens no console', () => {
  const program = readFileSync('build/corvane-windows/runtime/node.exe')
  const header = program.readUInt32LE(0x3c)
  assert.equal(program.toString('latin1', header, header + 4), 'PE\0\0')
  assert.equal(program.readUInt16LE(header + 92), 2)
})

test('builds hold neither tests nor the sources of the page', () => {
  for (const build of ['build/corvane-linux', 'build/corvane-windows']) {
    assert.ok(existsSync(join(build, 'app/dist/index.html')))
    assert.equal(existsSync(join(build, 'app/ui')), false)
    assert.equal(existsSync(join(build, 'app/core/host/profile.test.ts')), false)
    assert.equal(existsSync(join(build, 'app/core/observation/snapshot-rules/cases.ts')), false)
  }
})
