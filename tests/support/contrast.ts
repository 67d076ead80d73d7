/*
 * Finds the text in a part of the page that stands out least from its background. The part is
 * photographed twice, once as it is and once with transparent letters, and a script run in the
 * page compares the two: where the pixels differ in luminance, a letter is drawn, and the second
 * picture gives the ground behind it. Each box of a text gets the lowest contrast found there, and
 * the smallest of these is returned.
 */
import type { Page } from 'playwright-core'

interface Words {
  text: string
  /**
   * From 1 for equal luminance up to 21 for black on white, (1 + 0.05) / (0 + 0.05).
   */
  contrast: number
}

/** The words of a part that are hardest to read: their colour against the ground around their letters, as it is drawn. */
export async function faintestWords(page: Page, part: string): Promise<Words> {
  const clip = (await page.locator(part).boundingBox()) ?? undefined
  const written = await page.screenshot({ clip })
  // Only the fill is made transparent: the letters keep their room, so both pictures line up.
  const hidden = await page.addStyleTag({ content: '* { -webkit-text-fill-color: transparent !important }' })
  const blank = await page.screenshot({ clip })
  await hidden.evaluate(style => style.remove())
  const pictures = [written, blank].map(picture => picture.toString('base64'))
  // The script is text, so its arguments are written into the call as JSON, which also quotes the
  // selector correctly.
  const words = await page.evaluate<Words[]>(`(${measure})(...${JSON.stringify([part, ...pictures])})`)
  // Ascending, so boxes without a letter pixel, whose contrast is Infinity, come last.
  const [faintest] = words.sort((one, other) => one.contrast - other.contrast)
  if (!faintest) throw new Error(`Nothing is written in ${part}.`)
  return faintest
}

/** Runs in the page: every text of the part, with its lowest contrast to the ground. */
const measure = `async (selector, written, blank) => {
  const pixelsOf = async picture => {
    const bitmap = await createImageBitmap(new Blob([Uint8Array.from(atob(picture), byte => byte.charCodeAt(0))]))
    const canvas = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')
    canvas.drawImage(bitmap, 0, 0)
    return canvas
  }
  const light = Array.from({ length: 256 }, (_, value) =>
    value > 10 ? ((value / 255 + 0.055) / 1.055) ** 2.4 : value / 255 / 12.92,
  )
  const luminance = (colour, at = 0) =>
    0.2126 * light[colour[at]] + 0.7152 * light[colour[at + 1]] + 0.0722 * light[colour[at + 2]]
  const [letters, ground] = [await pixelsOf(written), await pixelsOf(blank)]
  const part = document.querySelector(selector)
  const origin = part.getBoundingClientRect()
  const found = []
  const texts = document.createTreeWalker(part, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode
    const element = text.parentElement
    if (!text.data.trim() || !element.checkVisibility() || element.closest('.spoken, :disabled')) continue
    const ink = luminance(getComputedStyle(element).color.match(/\\d+/g))
    const range = document.createRange()
    range.selectNodeContents(text)
    for (const { x, y, width, height } of range.getClientRects()) {
      const place = [x - origin.x, y - origin.y, width, height].map(Math.round)
      const [over, under] = [letters, ground].map(canvas => canvas.getImageData(...place).data)
      let contrast = Infinity
      for (let at = 0; at < under.length; at += 4) {
        const around = luminance(under, at)
        // Only where a letter stands
        if (Math.abs(luminance(over, at) - around) < 0.02) continue
        contrast = Math.min(contrast, (Math.max(ink, around) + 0.05) / (Math.min(ink, around) + 0.05))
      }
      found.push({ text: text.data.trim(), contrast })
    }
  }
  return found
}`
