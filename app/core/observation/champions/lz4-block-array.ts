import { MessagePackReader } from './message-pack-reader.ts'

const MAX_CACHE_BYTES = 128 * 1024 * 1024
const MAX_BLOCKS = 65_536
const MAX_BLOCK_BYTES = 65_536
/** The first element of a block array lists the sizes of the unpacked blocks. */
const SIZES_EXTENSION = 98

/** Unpacks a MessagePack file whose data lies in LZ4 blocks; null when anything about it is wrong. */
export function decodeBlockArray(file: Buffer): Buffer | null {
  if (file.length > MAX_CACHE_BYTES) return null
  try {
    const reader = new MessagePackReader(file)
    const count = reader.elements() - 1
    const sizes = readSizes(reader.extension(SIZES_EXTENSION))
    const total = sizes.reduce((sum, size) => sum + size, 0)
    if (count < 1 || count > MAX_BLOCKS || sizes.length !== count || total > MAX_CACHE_BYTES) return null
    if (sizes.some(size => size < 1 || size > MAX_BLOCK_BYTES)) return null
    const blocks = sizes.map(size => lz4DecompressBlock(reader.binary(), size))
    return blocks.includes(null) ? null : Buffer.concat(blocks as Buffer[])
  } catch {
    return null
  }
}

function readSizes(list: Buffer): number[] {
  const reader = new MessagePackReader(list)
  const sizes: number[] = []
  while (!reader.atEnd) sizes.push(reader.unsigned())
  return sizes
}

/** Exactly `size` bytes, or null. */
export function lz4DecompressBlock(block: Buffer, size: number): Buffer | null {
  const output = Buffer.allocUnsafe(size)
  let read = 0
  let written = 0
  /** A length whose first four bits are all set goes on in the bytes that follow. */
  const readLength = (bits: number): number => {
    let length = bits
    if (bits === 15) {
      let more: number
      do {
        more = block.readUInt8(read++)
        length += more
      } while (more === 255)
    }
    return length
  }
  try {
    while (read < block.length) {
      const token = block.readUInt8(read++)
      const literals = readLength(token >> 4)
      if (read + literals > block.length || written + literals > size) return null
      block.copy(output, written, read, read + literals)
      read += literals
      written += literals
      if (read === block.length) break
      const offset = block.readUInt16LE(read)
      read += 2
      const end = written + readLength(token & 0x0f) + 4
      if (offset < 1 || offset > written || end > size) return null
      // Byte by byte, because a match may repeat what it is just writing.
      for (; written < end; written++) output[written] = output[written - offset] as number
    }
  } catch {
    return null
  }
  return written === size ? output : null
}
