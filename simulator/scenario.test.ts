import assert from 'node:assert/strict'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from 'node:test'
import { ScenarioFile } from './scenario.ts'

test('a scenario that is being rewritten changes nothing until it is whole again', () => {
  const folder = mkdtempSync(join(tmpdir(), 'corvane-scenario-'))
  const file = join(folder, 'scenario.json')
  const complaints: string[] = []
  const scenario = new ScenarioFile(file, reason => complaints.push(reason))
  const levels = ['{"accounts":{"7":{"level":1}}}', '{"accounts":{"7":{"le', '{"accounts":{"7":{"level":20}}}'].map(
    text => {
      writeFileSync(file, text)
      scenario.current()
      return scenario.current().accounts[7]?.level
    },
  )
  assert.deepEqual(levels, [1, 1, 20])
  assert.equal(complaints.length, 1)
  rmSync(folder, { recursive: true })
})
