import { type KeyObject, sign, verify } from 'node:crypto'

export const MAX_MANIFEST_BYTES = 65_536

const SIGNATURE_MARKER = '\n# corvane-ed25519-v1 '
const SIGNATURE = /^[A-Za-z0-9+/]{86}==\n$/
/** Keeps a signature of anything else from passing for one of a manifest. */
const PURPOSE = 'corvane-release-manifest-1'

/** A manifest counts only on installed versions of the channel for which it was signed. */
export function releaseChannel(version: string): 'beta' | 'stable' {
  return version.includes('-') ? 'beta' : 'stable'
}

/** Answers the text that the signature in the last line covers, or fails. */
export function verifyManifest(signed: string, version: string, key: KeyObject): string {
  if (Buffer.byteLength(signed) > MAX_MANIFEST_BYTES) throw new Error('Invalid Windows update manifest size.')
  const boundary = signed.lastIndexOf(SIGNATURE_MARKER)
  if (boundary < 0) throw new Error('Windows update manifest is missing its signature.')
  const payload = signed.slice(0, boundary + 1)
  const signature = signed.slice(boundary + SIGNATURE_MARKER.length)
  const isValid =
    isEd25519(key) &&
    SIGNATURE.test(signature) &&
    verify(null, signedMessage(payload, version), key, Buffer.from(signature, 'base64'))
  if (!isValid) throw new Error('Windows update manifest signature is invalid.')
  return payload
}

export function signManifest(manifest: string, version: string, privateKey: KeyObject): string {
  if (manifest === '' || manifest.includes(SIGNATURE_MARKER) || !isEd25519(privateKey))
    throw new Error('Expected an unsigned Windows update manifest and an Ed25519 private key.')
  const payload = manifest.endsWith('\n') ? manifest : `${manifest}\n`
  const signature = sign(null, signedMessage(payload, version), privateKey)
  return `${payload.slice(0, -1)}${SIGNATURE_MARKER}${signature.toString('base64')}\n`
}

export function isEd25519(key: KeyObject): boolean {
  return key.asymmetricKeyType === 'ed25519'
}

function signedMessage(payload: string, version: string): Buffer {
  return Buffer.from(`${PURPOSE}\n${releaseChannel(version)}\n${payload}`)
}
