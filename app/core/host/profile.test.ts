import assert from 'node:assert/strict'
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import { prepareDesktopProfile } from './profile.ts'

let appData: string
let profile: string
let legacy: string

beforeEach(() => {
  appData = mkdtempSync(join(tmpdir(), 'corva-profile-'))
  profile = join(appData, 'Corvane')
  legacy = join(appData, 'corvaferrow-ui')
})
afterEach(() => rmSync(appData, { recursive: true }))

function legacyWithContent() {
  mkdirSync(join(legacy, 'forge'), { recursive: true })
  writeFileSync(join(legacy, 'forge', '7.settings.json'), 'old')
}

test('a first start makes the folder, a second one finds it, and nobody else looks into it', () => {
  assert.equal(prepareDesktopProfile(appData), profile)
  writeFileSync(join(profile, 'kept'), '')
  chmodSync(profile, 0o755)
  assert.equal(prepareDesktopProfile(appData), profile)
  assert.equal(statSync(profile).mode & 0o777, 0o700)
  assert.ok(existsSync(join(profile, 'kept')))
})

for (const emptyProfile of [false, true])
  test(`the old folder moves into place ${emptyProfile ? 'over an empty profile' : 'where none is'}`, () => {
    legacyWithContent()
    if (emptyProfile) mkdirSync(profile)
    prepareDesktopProfile(appData)
    assert.equal(readFileSync(join(profile, 'forge', '7.settings.json'), 'utf8'), 'old')
    assert.ok(!existsSync(legacy))
  })

test('two folders that both hold something stay as they are', () => {
  legacyWithContent()
  mkdirSync(profile)
  writeFileSync(join(profile, 'new'), '')
  prepareDesktopProfile(appData)
  assert.ok(existsSync(join(legacy, 'forge')))
  assert.ok(!existsSync(join(profile, 'forge')))
})

test('anything but a folder in either place is refused by name', () => {
  writeFileSync(legacy, '')
  assert.throws(() => prepareDesktopProfile(appData), { message: `The old profile path is not a directory: ${legacy}` })
  rmSync(legacy)
  legacyWithContent()
  symlinkSync(legacy, profile)
  assert.throws(() => prepareDesktopProfile(appData), {
    message: `The profile path already exists and is not a directory: ${profile}`,
  })
})
