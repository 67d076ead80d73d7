/** Small pieces of sentences. A count may come as text: a number in a line is written as the line has it. */

export type Count = number | string

/** "1 key", "2 keys". */
export function counted(count: Count, noun: string): string {
  return `${count} ${noun}${String(count) === '1' ? '' : 's'}`
}

export function sentences(...parts: (string | false)[]): string {
  return parts.filter(Boolean).join(' ')
}

export function spaced(hyphenated: string): string {
  return hyphenated.replaceAll('-', ' ')
}

/** Messages often repeat their code in front; what remains is the message, or nothing when it was only the code. */
export function stripCodePrefix(code: string, text: string): string {
  let rest = text.trim()
  while (rest.startsWith(`${code}:`)) rest = rest.slice(code.length + 1).trimStart()
  return rest === code ? '' : rest
}

export function sentenceCase(text: string): string {
  const sentence = text.replace(/^[a-z]/, letter => letter.toUpperCase())
  return /[.!?]$/.test(sentence) ? sentence : `${sentence}.`
}

const difficultyWords: Record<string, string> = { 1: 'Normal ', 2: 'Hard ' }

/** Where in the Doom Tower a fight stands: " on Hard floor 12", " in Normal chamber 5". */
export function stageSuffix(stageId: Count, difficulty?: Count | null): string {
  const stage = Number(stageId)
  const word = difficultyWords[difficulty ?? ''] ?? ''
  const block = Math.floor(stage / 10_000)
  const room = stage % 1000
  if (block >= 701 && block <= 703) {
    if (room >= 1 && room <= 120) return ` on ${word}floor ${room}`
    if (room >= 801 && room <= 812) return ` in ${word}chamber ${room - 800}`
  }
  return stage > 0 ? ` at ${word}stage ${stageId}` : ''
}

export function keysSpentSuffix(count: Count | null | undefined, kind: string): string {
  if (count === null || count === undefined) return ''
  return Number(count) === 0 ? ` No ${kind} keys spent.` : ` Spent ${counted(count, `${kind} key`)}.`
}
