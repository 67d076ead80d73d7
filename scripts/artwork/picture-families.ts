import { dye, inside, lit, unlit } from './light.ts'

/**
 * How each family of small pictures is drawn. Members of a family share their outline and differ in one thing:
 * keys in the bow, tokens and coins in the cut, vessels in the body. A rank is told by a colour and a mark.
 * Shapes are solid, in whole units of the grid, upright, level or at 45 degrees, so that they stay sharp at 16 pixels.
 */

const disc = 'M8 1a7 7 0 1 0 0 14A7 7 0 0 0 8 1z'
const rim = 'M8 2a6 6 0 1 1 0 12A6 6 0 0 1 8 2z'

export const token = (sign: string, colour: string) => lit(disc + sign, colour)

export const coin = (sign: string, colour: string) => unlit(disc, colour) + lit(disc + rim, colour) + lit(sign, colour)

/** All keys share one shaft, which leaves the bow at 7 7 and returns to it at 7 9. */
export const key = (bow: string, rest: string, colour: string) => lit(`${bow}h8v5h-2V9h-1v3h-2V9H7${rest}`, colour)

export const vessel = (body: string, colour: string, level: number) =>
  `${unlit(body, colour)}<g style="clip-path:inset(${level}px 0 0) view-box">${lit(body, colour)}</g>${lit('M5 0h6v2H5z', dye.vellum)}`

export const medal = (dots: string, colour: string, ribbon: string) =>
  lit('M4 0h8v5l-4 2-4-2z', ribbon) + lit(`M8 5a5 5 0 1 0 0 10A5 5 0 0 0 8 5z${dots}`, colour)

export const ticket = (sign: string, colour: string) =>
  lit(`M0 3h16v3a2 2 0 0 0 0 4v3H0v-3a2 2 0 0 0 0-4z${sign}`, colour)

export const scroll = (sign: string, ink: string) =>
  `${lit('M3 2h10v12H3z', dye.vellum)}<path fill="${ink}" d="${sign}"/>${lit('M1 0h14v3H1zM1 13h14v3H1z', dye.vellum)}`

/** A tablet with a broken corner, its sign inlaid. */
export const relic = (sign: string, colour: string) => {
  const tablet = 'M2 0h12l2 2v8l-3 1-1 3-4 2H2l-2-2V2z'
  const border = `<path fill="none" stroke="${colour}" stroke-opacity=".6" stroke-width="2" d="${tablet}" style="${inside(tablet)}"/>`
  return unlit(tablet, colour) + border + lit(sign, colour)
}

/** Ranks of one thing stand on one, two or three pips. */
const pips = ['M7 14h2v2H7z', 'M5 14h2v2H5zM9 14h2v2H9z', 'M4 14h2v2H4zM7 14h2v2H7zM10 14h2v2h-2z']
export const ranked = (shape: string, colour: string, rank: 1 | 2 | 3) =>
  `${lit(shape, colour)}<path fill="${colour}" d="${pips[rank - 1]}"/>`

/** What only the hard difficulty gives wears horns in its corner. */
export const hard = (picture: string) =>
  `<g style="clip-path:polygon(0 0,9px 0,9px 6px,16px 6px,16px 16px,0 16px) view-box">${picture}</g>` +
  lit('M10 0h1l1 1h2l1-1h1v3l-1 1v1h-4V4l-1-1z', dye.ember)
