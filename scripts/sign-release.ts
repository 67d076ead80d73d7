import { createPrivateKey } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { writeDurably } from '../app/core/files/durable-file.ts'
import { isVersion, parseRelease } from '../app/shell/update/release.ts'
import { releaseChannel, signManifest } from '../app/shell/update/update-manifest.ts'
import { stop } from './work.mjs'

/**
 * `npm run sign-release -- <manifest> <private key>` signs a release's manifest, in place, for the channel of its own
 * version. An installed version as a third argument signs it for that one's channel: so a finished release also
 * reaches those who have a preview.
 */
const [, , manifestFile, keyFile, installedVersion] = process.argv
if (!manifestFile || !keyFile) stop(new Error('Usage: npm run sign-release -- <manifest> <private key> [<version>]'))

try {
  const manifest = readFileSync(manifestFile, 'utf8')
  const { version } = parseRelease(manifest)
  const target = installedVersion ?? version
  // Any other word would count as a finished version, and bring a preview to everybody.
  if (!isVersion(target)) throw new Error(`${target} is no version, such as ${version}.`)
  writeDurably(manifestFile, signManifest(manifest, target, createPrivateKey(readFileSync(keyFile))))
  console.log(`${manifestFile}: version ${version}, signed for the ${releaseChannel(target)} channel`)
} catch (error) {
  stop(error as Error)
}
