import { oneOf } from '../shape.ts'

export const NORMAL = 1
export const HARD = 2

/** What most areas offer; dungeons and the Demon Lord count theirs differently. */
export const difficulty = oneOf(NORMAL, HARD)
