/** What a field may hold, as a pattern. Without a kind it holds any text without blanks. */
const kinds: Record<string, string> = {
  word: '\\S+',
  maybe: '\\S*',
  name: '\\w+',
  dashed: '[\\w-]+',
  step: '[a-z-]+',
  digits: '\\d+',
  integer: '-?\\d+',
  inside: '[^)]*',
  shortest: '.+?',
  text: '.+',
  /** Whatever follows a whole word. */
  rest: '\\b.*',
  /** Upper-case codes, each with its colon. */
  codes: '(?:[A-Z][A-Z0-9_]*: *)*',
}

type NamesIn<Form> = Form extends `${string}<${infer Field}>${infer Rest}`
  ? (Field extends `${infer Name}:${string}` ? Name : Field) | NamesIn<Rest>
  : never

export type FieldsOf<Form> = Form extends `${infer Before}[${infer Optional}]${infer After}`
  ? Record<NamesIn<Before>, string> & Partial<Record<NamesIn<Optional>, string>> & FieldsOf<After>
  : Record<NamesIn<Form>, string>

/**
 * Reads whole lines of one form and answers their fields, as they were written. In a form, `<name>` stands for a word,
 * `<name:digits>` for one of the kinds above, `<name:on|off>` for one of several; what stands in brackets may be missing.
 */
export function lineForm<const Form extends string>(form: Form): (line: string) => FieldsOf<Form> | null {
  const pattern = new RegExp(
    `^${form
      .split(/(<[^>]+>|[[\]])/)
      .map(patternOf)
      .join('')}$`,
  )
  return line => {
    const match = pattern.exec(line)
    return match && ((match.groups ?? {}) as FieldsOf<Form>)
  }
}

function patternOf(piece: string): string {
  if (piece === '[') return '(?:'
  if (piece === ']') return ')?'
  if (!piece.startsWith('<')) return piece.replace(/[.()+*?|]/g, '\\$&')
  const [name, kind = 'word'] = piece.slice(1, -1).split(':')
  const choices = kind.split('|').map(choice => kinds[choice] ?? choice)
  return `(?<${name}>${choices.join('|')})`
}
