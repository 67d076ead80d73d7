import assert from 'node:assert/strict'
import { generateKeyPairSync } from 'node:crypto'
import { test } from 'node:test'
import { isNewer } from './release.ts'
import { signManifest, verifyManifest } from './update-manifest.ts'

const { publicKey, privateKey } = generateKeyPairSync('ed25519')
const manifest = 'version: 1.5.0\n'
const signed = signManifest(manifest, '1.4.0', privateKey)

test('a signature covers all that stands before its line, an earlier signature too', () => {
  assert.match(signed, /^version: 1\.5\.0\n# corvane-ed25519-v1 \S{88}\n$/)
  assert.equal(verifyManifest(signed, '1.0.0', publicKey), manifest)
  assert.equal(signManifest('version: 1.5.0', '1.4.0', privateKey), signed)
  const beta = signManifest(manifest, '1.4.0-rc.1', privateKey)
  const twice = signed + beta.slice(manifest.length)
  assert.throws(() => verifyManifest(twice, '1.4.0-rc.1', publicKey), { message: /signature is invalid/ })
})

for (const [name, damaged] of [
  ['without its last line feed', signed.slice(0, -1)],
  ['with another line feed', `${signed}\n`],
  ['that is a character short', signed.replace(/.==\n$/, '=\n')],
  ['in another alphabet', signed.replace(/.==\n$/, '_==\n')],
] as const)
  test(`a signature ${name} is invalid`, () => {
    const refusal = { message: 'Windows update manifest signature is invalid.' }
    assert.throws(() => verifyManifest(damaged, '1.4.0', publicKey), refusal)
  })

test('only an unsigned manifest is signed, and only with an Ed25519 key', () => {
  const refusal = { message: 'Expected an unsigned Windows update manifest and an Ed25519 private key.' }
  const { privateKey: other } = generateKeyPairSync('ed448')
  for (const [text, key] of [
    ['', privateKey],
    [signed, privateKey],
    [manifest, other],
  ] as const)
    assert.throws(() => signManifest(text, '1.4.0', key), refusal)
})

test('versions follow each other, a preview before its release', () => {
  const versions = ['0.9.9', '1.0.0-2', '1.0.0-10', '1.0.0-rc', '1.0.0-rc.2', '1.0.0-rc.10', '1.0.0', '1.0.1', '1.10.0']
  const newer = versions.map(version => versions.filter(other => isNewer(version, other)))
  assert.deepEqual(
    newer,
    versions.map((_, place) => versions.slice(0, place)),
  )
})
