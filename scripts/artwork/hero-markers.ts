import { dye, icon, lit } from './light.ts'
import type { Picture } from './picture-browser.ts'

const pennant = 'M3 1h18v16l-9 6-9-6z'
const swords = 'M3 0h3l6 6 6-6h3v3l-6 6 3 3 2-1 1 2-4 4-2-1 1-2-4-4-4 4 1 2-2 1-4-4 1-2 2 1 3-3-6-6z'

/** The tags that the game lets its players pin to champions, by the game's own code. */
const markers: Record<string, string> = {
  1: lit('M12 1l3 7h8l-6 5 2 9-7-5-7 5 2-9-6-5h8z', dye.gold),
  100: lit(`${pennant}M10 5h4v11h-4z`, dye.magic),
  101: lit(`${pennant}M7 5h4v11H7zM13 5h4v11h-4z`, dye.spirit),
  102: lit(`${pennant}M6 5h3v10H6zM10.5 5h3v12h-3zM15 5h3v10h-3z`, dye.void),
  200: lit('M18 1h5v5L11 18l2 2-2 2-3-3-4 4-3-3 4-4-3-3 2-2 2 2z', dye.force),
  201: lit('M3 3l9-2 9 2v9c0 5-4 9-9 11-5-2-9-6-9-11zM12 5v14c3-2 5-4 5-7V6z', dye.silver),
  202: lit('M9 2h6v7h7v6h-7v7H9v-7H2V9h7z', dye.spirit),
  203: lit('M1 3h5l7 9-7 9H1l7-9zM11 3h5l7 9-7 9h-5l7-9z', dye.arcane),
  300: lit(`${swords}M10 19h4v4h-4z`, dye.ember),
  301: lit(`${swords}M7 19h4v4H7zM13 19h4v4h-4z`, dye.ember),
}

export const heroMarkers: Picture[] = Object.entries(markers).map(([code, drawing]) => ({
  file: `hero-markers/${code}.png`,
  width: 72,
  height: 72,
  svg: () => icon(24, drawing),
}))
