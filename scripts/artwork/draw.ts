import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { findBrowser } from '../../app/shell/browser-location.ts'
import { pictureFolder, pictures } from './all-pictures.ts'
import { openPictureBrowser } from './picture-browser.ts'

/**
 * `npm run art` draws the pictures that are missing, `npm run art resources/gem area-art` draws anew whatever begins so.
 * Any other picture stays as it is: it may have been replaced by hand.
 */
const names = process.argv.slice(2)
const wanted = pictures.filter(({ file }) =>
  names.length ? names.some(name => file.startsWith(name)) : !existsSync(new URL(file, pictureFolder)),
)

const browser = await openPictureBrowser(findBrowser())
for (const picture of wanted) {
  const target = new URL(picture.file, pictureFolder)
  mkdirSync(new URL('.', target), { recursive: true })
  writeFileSync(target, await browser.draw(picture))
}
await browser.close()
console.log(`${wanted.length} of ${pictures.length} pictures drawn.`)
