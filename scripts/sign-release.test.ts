import assert from 'node:assert/strict'
import { spawnSync } from 'node:child_process'
import { generateKeyPairSync } from 'node:crypto'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { verifyManifest } from '../app/shell/update/update-manifest.ts'

const folder = mkdtempSync(join(tmpdir(), 'corva-sign-'))
after(() => rmSync(folder, { recursive: true }))
const manifestFile = join(folder, 'latest.yml')
const keyFile = join(folder, 'key.pem')
const { publicKey, privateKey } = generateKeyPairSync('ed25519')
writeFileSync(keyFile, privateKey.export({ type: 'pkcs8', format: 'pem' }))

const manifest = `version: 1.5.0\ninstaller: Corvane-1.5.0.exe\nsize: 9\nsha512: ${'0'.repeat(128)}\n`
const sign = (...more: string[]) =>
  spawnSync(process.execPath, ['scripts/run.mjs', 'sign-release', manifestFile, keyFile, ...more], { encoding: 'utf8' })

for (const [more, installed] of [
  [[], '1.4.0'],
  [['1.5.0-rc.1'], '1.4.0-rc.3'],
] as const)
  test(`a manifest is signed for those who have ${installed}`, () => {
    writeFileSync(manifestFile, manifest)
    assert.equal(sign(...more).status, 0)
    assert.equal(verifyManifest(readFileSync(manifestFile, 'utf8'), installed, publicKey), manifest)
  })

for (const [what, unsigned, more, reason] of [
  ['that no update could use', 'version: 1.5.0\n', [], 'Invalid release manifest: missing member manifest.installer.'],
  ['for a version that is none', manifest, ['beta'], 'beta is no version, such as 1.5.0.'],
] as const)
  test(`a manifest ${what} is not signed`, () => {
    writeFileSync(manifestFile, unsigned)
    const { status, stderr } = sign(...more)
    assert.deepEqual([status, stderr], [1, `${reason}\n`])
    assert.equal(readFileSync(manifestFile, 'utf8'), unsigned)
  })
