import { chromium } from 'playwright-core'

export interface Picture {
  /** Where the window looks for it, from the page's own folder. */
  file: string
  width: number
  height: number
  /** The drawing; an icon of several sizes may be drawn differently for each. */
  svg: (width: number) => string
}

const iconSizes = [16, 20, 24, 32, 48, 64, 256]

/** The browser that shows the window also draws its pictures. */
export async function openPictureBrowser(executablePath: string) {
  const browser = await chromium.launch({ executablePath, args: process.getuid?.() === 0 ? ['--no-sandbox'] : [] })
  const page = await browser.newPage()
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 0 } })

  async function screenshot(svg: string, width: number, height: number, format: 'png' | 'webp'): Promise<Buffer> {
    await page.setViewportSize({ width, height })
    await page.setContent(`<style>body{margin:0}svg{display:block;width:100%;height:100%}</style>${svg}`)
    const { data } = await session.send('Page.captureScreenshot', { format, quality: 88 })
    return Buffer.from(data, 'base64')
  }

  return {
    async draw({ file, width, height, svg }: Picture): Promise<Buffer> {
      if (file.endsWith('.svg')) return Buffer.from(svg(width))
      if (file.endsWith('.webp')) return screenshot(svg(width), width, height, 'webp')
      if (file.endsWith('.png')) return screenshot(svg(width), width, height, 'png')
      const pictures = new Map<number, Buffer>()
      for (const size of iconSizes) pictures.set(size, await screenshot(svg(size), size, size, 'png'))
      return bindIcon(pictures)
    },
    close: () => browser.close(),
  }
}

/** An icon file: a list of sizes and places, then the pictures as they are. */
function bindIcon(pictures: Map<number, Buffer>): Buffer {
  const head = Buffer.alloc(6 + 16 * pictures.size)
  head.writeUInt16LE(1, 2)
  head.writeUInt16LE(pictures.size, 4)
  let entry = 6
  let place = head.length
  for (const [size, picture] of pictures) {
    head.writeUInt8(size % 256, entry)
    head.writeUInt8(size % 256, entry + 1)
    head.writeUInt16LE(1, entry + 4)
    head.writeUInt16LE(32, entry + 6)
    head.writeUInt32LE(picture.length, entry + 8)
    head.writeUInt32LE(place, entry + 12)
    entry += 16
    place += picture.length
  }
  return Buffer.concat([head, ...pictures.values()])
}
