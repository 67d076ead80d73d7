import { closeSync, fstatSync, openSync, readSync } from 'node:fs'
import { ownBytes } from './own-bytes.ts'

/**
 * The lines of a file to which another program appends: each call reads what came since the last one. A file that
 * changed in any other way is read from its beginning again.
 */
export class GrowingLines {
  readonly #path: string
  /** Where the last line begins. It is always read again: it may have been written only in part. */
  #offset = 0
  #tail: Buffer = Buffer.alloc(0)

  constructor(path: string) {
    this.#path = path
  }

  /** Lines that hold more than white space, from the last known one on; `anew` when they are all there are. */
  read(): { anew: boolean; lines: string[] } {
    const known = this.#tail
    let bytes = bytesFrom(this.#path, this.#offset)
    const grown = bytes.length > known.length && bytes.subarray(0, known.length).equals(known)
    if (!grown && this.#offset > 0) {
      this.#offset = 0
      bytes = bytesFrom(this.#path, 0)
    }
    const anew = this.#offset === 0
    const lastLine = lastLineOf(bytes)
    this.#offset += lastLine
    this.#tail = ownBytes(bytes.subarray(lastLine))
    const lines = bytes.toString().split('\n')
    return { anew, lines: lines.filter(line => line.trim() !== '') }
  }
}

function bytesFrom(path: string, start: number): Buffer {
  const handle = openSync(path, 'r')
  try {
    const bytes = Buffer.alloc(Math.max(0, fstatSync(handle).size - start))
    const length = readSync(handle, bytes, 0, bytes.length, start)
    return bytes.subarray(0, length)
  } finally {
    closeSync(handle)
  }
}

/** Where the last line begins that holds more than white space. */
function lastLineOf(bytes: Buffer): number {
  let end = bytes.length
  while (end > 0 && (bytes[end - 1] as number) <= 0x20) end--
  return bytes.subarray(0, end).lastIndexOf('\n') + 1
}
