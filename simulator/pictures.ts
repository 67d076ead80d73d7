import { crc32, deflateSync } from 'node:zlib'
import { Chance } from './game/chance.ts'

const SIZE = 96
const SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])

type Colour = [red: number, green: number, blue: number, opacity?: number]
type Painter = (x: number, y: number) => Colour

/** The picture of a champion: its head and shoulders before a backdrop, in colours of its own. */
export function paintPortrait(id: number): Buffer {
  const chance = new Chance(id)
  const backdrop = mixColour(chance, 30, 110)
  const figure = mixColour(chance, 120, 230)
  const headSize = chance.between(13, 19)
  return encodePng((x, y) => {
    const isHead = Math.hypot(x - SIZE / 2, y - 38) < headSize
    const isShoulders = Math.hypot((x - SIZE / 2) * 0.8, y - SIZE) < 34
    return isHead || isShoulders ? figure : shade(backdrop, 1 - y / (2 * SIZE))
  })
}

/** A frame to lay over an avatar: open in the middle. */
export function paintFrame(id: number): Buffer {
  const colour = mixColour(new Chance(id), 90, 240)
  return encodePng((x, y) => {
    const border = Math.min(x, y, SIZE - 1 - x, SIZE - 1 - y)
    return border < 8 ? shade(colour, 0.6 + border / 20) : [0, 0, 0, 0]
  })
}

function mixColour(chance: Chance, darkest: number, lightest: number): Colour {
  return [chance.between(darkest, lightest), chance.between(darkest, lightest), chance.between(darkest, lightest)]
}

function shade([red, green, blue]: Colour, light: number): Colour {
  return [red * light, green * light, blue * light]
}

function encodePng(paint: Painter): Buffer {
  const rowLength = 1 + SIZE * 4
  const rows = Buffer.alloc(SIZE * rowLength)
  for (let y = 0; y < SIZE; y++)
    for (let x = 0; x < SIZE; x++) {
      const [red, green, blue, opacity = 255] = paint(x, y)
      rows.set([red, green, blue, opacity], y * rowLength + 1 + x * 4)
    }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(SIZE, 0)
  header.writeUInt32BE(SIZE, 4)
  // Eight bits for each of red, green, blue and opacity.
  header.set([8, 6], 8)
  return Buffer.concat([SIGNATURE, chunk('IHDR', header), chunk('IDAT', deflateSync(rows)), chunk('IEND')])
}

function chunk(type: string, data: Buffer = Buffer.alloc(0)): Buffer {
  const typed = Buffer.concat([Buffer.from(type), data])
  const length = Buffer.alloc(4)
  length.writeUInt32BE(data.length)
  const checksum = Buffer.alloc(4)
  checksum.writeUInt32BE(crc32(typed))
  return Buffer.concat([length, typed, checksum])
}
