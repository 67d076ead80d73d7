import { crc32 } from 'node:zlib'

/** The longest picture that is kept, in characters of its Base64 text; its file may have as many bytes. */
export const MAX_PNG_BASE64 = 1_400_000

const SIGNATURE = Buffer.from('89504e470d0a1a0a', 'hex')
const END = Buffer.from('49454e44ae426082', 'hex')
/** The signature, a header and the end. */
const MIN_BYTES = 45
/** The length, the type and the checksum of a chunk. */
const CHUNK_FRAME = 12

/** What a Base64 text holds that begins like a PNG; null for any other text. */
export function decodePng(text: unknown): Buffer | null {
  if (typeof text !== 'string' || text.length > MAX_PNG_BASE64 || text.length % 4 !== 0) return null
  return /^iVBORw0KGgo[A-Za-z0-9+/]*={0,2}$/.test(text) ? Buffer.from(text, 'base64') : null
}

/** What a Base64 text holds that is a whole PNG; null also for one that is damaged or cut short. */
export function decodeValidPng(text: unknown): Buffer | null {
  const bytes = decodePng(text)
  return bytes && isValidPngBuffer(bytes) ? bytes : null
}

/** True for a PNG from its header to its end, with neither side longer than `maxSide`. What is between is not judged. */
export function isFramedPng(bytes: Buffer, maxSide: number): boolean {
  if (bytes.length < MIN_BYTES || bytes.toString('latin1', 12, 16) !== 'IHDR' || !bytes.subarray(-8).equals(END))
    return false
  const sides = [bytes.readUInt32BE(16), bytes.readUInt32BE(20)]
  return sides.every(side => side >= 1 && side <= maxSide)
}

/** True for a whole PNG in which nothing is damaged. */
export function isValidPngBuffer(bytes: Buffer): boolean {
  if (!bytes.subarray(0, 8).equals(SIGNATURE) || !isFramedPng(bytes, 2 ** 31 - 1)) return false
  let at = SIGNATURE.length
  while (at + CHUNK_FRAME <= bytes.length) {
    const next = at + CHUNK_FRAME + bytes.readUInt32BE(at)
    if (next > bytes.length || crc32(bytes.subarray(at + 4, next - 4)) !== bytes.readUInt32BE(next - 4)) return false
    at = next
  }
  return at === bytes.length
}

export function pngAddress(base64: string): string {
  return `data:image/png;base64,${base64}`
}
