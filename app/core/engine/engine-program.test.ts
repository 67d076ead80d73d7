import assert from 'node:assert/strict'
import { join } from 'node:path'
import { afterEach, test } from 'node:test'
import type { Folders } from '../../shell/platform.ts'
import { engineExePath } from './engine-program.ts'

const folders = { resources: '/opt/corvane/resources', projectRoot: '/src/corvane' } as Folders
afterEach(() => {
  delete process.env.CORVA_ENGINE_EXE_PATH
})

const places: [where: string, variable: string, installed: boolean, path: string][] = [
  ['beside an installed build', '', true, '/opt/corvane/resources/engine/Corvane.Engine.Cli.exe'],
  ['among the artifacts of a checkout', '', false, '/src/corvane/artifacts/desktop-engine/Corvane.Engine.Cli.exe'],
  ['where the environment says', '/games/engine', true, '/games/engine'],
  ['where the environment says, from here', 'tools/engine', false, join(process.cwd(), 'tools/engine')],
]
for (const [where, variable, installed, path] of places)
  test(`the engine is ${where}`, () => {
    process.env.CORVA_ENGINE_EXE_PATH = variable
    assert.equal(engineExePath({ installed, folders }), path)
  })
