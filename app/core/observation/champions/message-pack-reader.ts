type Kind = 'nil' | 'boolean' | 'binary' | 'extension' | 'float' | 'unsigned' | 'signed' | 'text' | 'array' | 'map'

interface Format {
  kind: Kind
  /** Bytes of the content, or the number of elements or members; of a counted value, the bytes of its count. */
  size: number
  /** Where the content or the count is, when it does not simply follow the code. */
  is?: 'in the code' | 'counted'
}

const FORMATS = Array.from({ length: 256 }, (_, code) => shortFormat(code) ?? longFormat(code))

function shortFormat(code: number): Format | undefined {
  if (code <= 0x7f) return { kind: 'unsigned', size: 1, is: 'in the code' }
  if (code <= 0x8f) return { kind: 'map', size: code & 0x0f }
  if (code <= 0x9f) return { kind: 'array', size: code & 0x0f }
  if (code <= 0xbf) return { kind: 'text', size: code & 0x1f }
  if (code >= 0xe0) return { kind: 'signed', size: 1, is: 'in the code' }
  return undefined
}

/** Formats that come in several widths have neighbouring codes. An extension's type counts as content. */
function longFormat(code: number): Format | undefined {
  if (code === 0xc0) return { kind: 'nil', size: 0 }
  if (code === 0xc1) return undefined
  if (code <= 0xc3) return { kind: 'boolean', size: 1, is: 'in the code' }
  if (code <= 0xc6) return { kind: 'binary', size: 2 ** (code - 0xc4), is: 'counted' }
  if (code <= 0xc9) return { kind: 'extension', size: 2 ** (code - 0xc7), is: 'counted' }
  if (code <= 0xcb) return { kind: 'float', size: 4 * (code - 0xc9) }
  if (code <= 0xcf) return { kind: 'unsigned', size: 2 ** (code - 0xcc) }
  if (code <= 0xd3) return { kind: 'signed', size: 2 ** (code - 0xd0) }
  if (code <= 0xd8) return { kind: 'extension', size: 1 + 2 ** (code - 0xd4) }
  if (code <= 0xdb) return { kind: 'text', size: 2 ** (code - 0xd9), is: 'counted' }
  return { kind: code <= 0xdd ? 'array' : 'map', size: code % 2 === 0 ? 2 : 4, is: 'counted' }
}

/** Walks MessagePack data in place. Whatever is not as expected throws, and so does every read past the end. */
export class MessagePackReader {
  readonly #bytes: Buffer
  #position = 0
  /** Of the value whose head was read last: the bytes of its content, or the number of its elements or members. */
  #size = 0

  constructor(bytes: Buffer) {
    this.#bytes = bytes
  }

  get atEnd(): boolean {
    return this.#position === this.#bytes.length
  }

  /** Calls `read` with the name of each member; it must take the value. Members without a text name are passed over. */
  members(read: (name: string) => void): void {
    this.#expect('map')
    for (let left = this.#size; left > 0; left--) {
      const name = this.textOrSkip()
      if (name === null) this.skip()
      else read(name)
    }
  }

  /** Answers the number of elements, which the caller takes one by one. */
  elements(): number {
    this.#expect('array')
    return this.#size
  }

  /** Null in place of a value of another kind. */
  textOrSkip(): string | null {
    const start = this.#position
    if (this.#head() === 'text') return this.#content().toString('utf8')
    this.#position = start
    this.skip()
    return null
  }

  boolean(): boolean {
    this.#expect('boolean')
    return this.#content()[0] === 0xc3
  }

  /** Takes a nil when there is one. */
  nil(): boolean {
    if (this.#bytes[this.#position] !== 0xc0) return false
    this.#position++
    return true
  }

  /** An unsigned integer of up to 32 bits. */
  unsigned(): number {
    this.#expect('unsigned')
    return this.#content().readUIntBE(0, this.#size)
  }

  /** Any integer; of 64 bits, the nearest floating-point number. */
  integer(): number {
    const kind = this.#expect('unsigned', 'signed')
    const content = this.#content()
    if (this.#size === 8) return Number(kind === 'signed' ? content.readBigInt64BE() : content.readBigUInt64BE())
    return kind === 'signed' ? content.readIntBE(0, this.#size) : content.readUIntBE(0, this.#size)
  }

  /** The content of binary data, or of a text that stands for it. */
  binary(): Buffer {
    this.#expect('binary', 'text')
    return this.#content()
  }

  /** The content of an extension of exactly this type. */
  extension(type: number): Buffer {
    this.#expect('extension')
    const content = this.#content()
    if (content.readInt8() !== type) throw new Error('Another type of extension.')
    return content.subarray(1)
  }

  /** Passes over one value, however deep it is. */
  skip(): void {
    for (let left = 1; left > 0; left--) {
      const kind = this.#head()
      if (kind === 'array') left += this.#size
      else if (kind === 'map') left += 2 * this.#size
      else this.#content()
    }
  }

  #expect(...kinds: Kind[]): Kind {
    const kind = this.#head()
    if (!kinds.includes(kind)) throw new Error(`Found ${kind} in place of ${kinds.join(' or ')}.`)
    return kind
  }

  #head(): Kind {
    const format = FORMATS[this.#bytes.readUInt8(this.#position)]
    if (!format) throw new Error('The reserved code.')
    const { kind, size, is } = format
    this.#size = size
    if (is !== 'in the code') this.#position++
    if (is === 'counted') this.#size = this.#content().readUIntBE(0, size) + (kind === 'extension' ? 1 : 0)
    return kind
  }

  #content(): Buffer {
    const start = this.#position
    this.#position += this.#size
    if (this.#position > this.#bytes.length) throw new Error('The data ends too early.')
    return this.#bytes.subarray(start, this.#position)
  }
}
