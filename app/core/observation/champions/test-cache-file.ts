import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Builds static-data files for tests, in the form in which the game keeps them. */

interface HeroRecord {
  i?: number
  g: number
  hn?: { d: unknown } | null
  ls?: object[] | null
}

export interface CacheContent {
  /** Champion names of the localisation, by type id. */
  names: Record<string, unknown>
  heroes: HeroRecord[]
}

/** The least that an accepted file must show. */
export function sampleContent(): CacheContent {
  return {
    names: { 10: 'Vergis', 30: 'Apothecary', 40: 'Coldheart' },
    heroes: [
      { i: 10, g: 4, ls: null },
      { i: 30, g: 3, ls: [leaderAura(3, 21, 2)] },
      { i: 50, g: 1, ls: [] },
      { i: 90, g: 5, ls: [leaderAura(4, 28, 3)] },
      { i: 8210, g: 6 },
    ],
  }
}

export function leaderAura(stat: number, percent: number, area: number | null) {
  return { p: stat, b: false, m: BigInt(Math.round((percent / 100) * 2 ** 32)), a: area }
}

export function encodeCache(content: CacheContent, { type = 98, sizeOffset = 0 } = {}): Buffer {
  const texts = Object.entries(content.names).map(([id, name]) => [`l10n:hero-type/name?id=${id}#static`, name])
  const data = encode({ unread: [{ deep: [-1, null] }], ca: Object.fromEntries(texts), 'h.': { h: content.heroes } })
  const blocks: Buffer[] = []
  for (let start = 0; start < data.length; start += 50) blocks.push(data.subarray(start, start + 50))
  const sizes = Buffer.concat(blocks.map(block => encode(block.length + sizeOffset)))
  const extension = Buffer.concat([Buffer.from([0xc8]), bigEndian(sizes.length, 2), Buffer.from([type]), sizes])
  return Buffer.concat([Buffer.from([0xdc]), bigEndian(blocks.length + 1, 2), extension, ...blocks.map(encodeBlock)])
}

/** One LZ4 block of nothing but literals, fewer than 270, as binary data. */
function encodeBlock(literals: Buffer): Buffer {
  const token = literals.length < 15 ? [literals.length << 4] : [0xf0, literals.length - 15]
  return Buffer.concat([Buffer.from([0xc4, token.length + literals.length, ...token]), literals])
}

/** Puts a static-data file where an installed game keeps it. */
export function install(root: string, version: string, file: Buffer, game = 'Raid'): string {
  const versionFolder = join(root, 'Plarium', game, 'static-data', version)
  mkdirSync(versionFolder, { recursive: true })
  const path = join(versionFolder, '0123456789abcdef')
  writeFileSync(path, file)
  return path
}

function encode(value: unknown): Buffer {
  if (value === null) return Buffer.from([0xc0])
  if (typeof value === 'boolean') return Buffer.from([value ? 0xc3 : 0xc2])
  if (typeof value === 'bigint') return Buffer.concat([Buffer.from([0xd3]), bigEndian(Number(value), 8)])
  if (typeof value === 'number') return encodeNumber(value)
  if (typeof value === 'string') {
    const text = Buffer.from(value)
    return Buffer.concat([head(text.length, { short: 0xa0, most: 31, long: 0xda }), text])
  }
  if (Array.isArray(value)) {
    return Buffer.concat([head(value.length, { short: 0x90, most: 15, long: 0xdc }), ...value.map(encode)])
  }
  const members = Object.entries(value as object)
  return Buffer.concat([head(members.length, { short: 0x80, most: 15, long: 0xde }), ...members.flat().map(encode)])
}

function encodeNumber(value: number): Buffer {
  if (value >= -32 && value <= 127) return Buffer.from([value & 0xff])
  return Buffer.concat([Buffer.from([0xcd]), bigEndian(value, 2)])
}

function head(length: number, { short, most, long }: { short: number; most: number; long: number }): Buffer {
  return length <= most ? Buffer.from([short | length]) : Buffer.concat([Buffer.from([long]), bigEndian(length, 2)])
}

function bigEndian(value: number, width: 2 | 8): Buffer {
  const bytes = Buffer.alloc(width)
  if (width === 2) bytes.writeUInt16BE(value)
  else bytes.writeBigInt64BE(BigInt(value))
  return bytes
}
