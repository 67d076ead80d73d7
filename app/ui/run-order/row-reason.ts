import type { RunOrderArea } from '../../shared/run-order.ts'

/**
 * Codes, and numbers and names by which only the game knows a quest, a stage, a battle or a screen. The whole sentence
 * stands behind the word.
 */
const UNTOLD =
  /^[A-Z_]+: |(?: from stage|(?<=quest|boss stage)) \d+| \((?:\d+\/\d+ points|(?:resource|prototype) [\d/]+|state \d+|[\da-f-]{36}|\w+Context)\)/g

/** A cause in the one line that a row has for it. What is the same for several quests is said once. */
export function rowReason(area: RunOrderArea, cause: string): string {
  const parts = cause.split('\n').map(part => part.replace(UNTOLD, ''))
  return [...new Set(parts)]
    .map(part => withoutName(area, part))
    .join(' · ')
    .replace(/^(\d+)\/(\d+) points$/, 'Next quest: $1 of $2 done')
}

/** The row has just named its area. */
function withoutName(area: RunOrderArea, part: string): string {
  return part.startsWith(`${area} `) && !part.startsWith(`${area} is `) ? part.slice(area.length + 1) : part
}
