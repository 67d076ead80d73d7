import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const library = JSON.parse(
  readFileSync(fileURLToPath(import.meta.resolve('@iconify-json/game-icons/icons.json')), 'utf8'),
) as {
  icons: Record<string, { body: string }>
}

/** The outline of a detailed sign, on a grid of 512 × 512. */
export function crest(name: string): string {
  const shapes = [...(library.icons[name]?.body.matchAll(/ d="([^"]+)"/g) ?? [])]
  if (!shapes.length) throw new Error(`There is no sign named ${name}.`)
  return shapes.map(shape => shape[1]).join('')
}
