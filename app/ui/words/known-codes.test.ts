import assert from 'node:assert/strict'
import { globSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { FAULTS_IN_SHORT } from '../fleet/client-fault.ts'
import { HOLD_REASON_TEXTS } from './account-holds.ts'

test('every code for which the window has words is one that the core gives', () => {
  const core = join(import.meta.dirname, '../../core')
  const files = globSync('**/*.ts', { cwd: core }).filter(file => !file.endsWith('.test.ts'))
  const code = files.map(file => readFileSync(join(core, file), 'utf8')).join('\n')
  const known = Object.keys({ ...HOLD_REASON_TEXTS, ...FAULTS_IN_SHORT })
  assert.deepEqual(
    known.filter(name => !code.includes(`'${name}'`)),
    [],
  )
})
