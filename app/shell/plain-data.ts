/*
 * How values travel between core and page: as JSON, nothing at all as the empty text. Text that begins with "~" is JSON
 * in which every whole number of any size stands as marked text ("~638712345678901234"), written only when one occurs.
 * Both functions also run in the page and therefore use nothing from outside themselves.
 */

export function encode(value: unknown): string {
  const mark = (_name: string, member: unknown) =>
    typeof member === 'bigint' || (typeof member === 'string' && member.startsWith('~')) ? `~${member}` : member
  try {
    return JSON.stringify(value) ?? ''
  } catch {
    return `~${JSON.stringify(value, mark)}`
  }
}

export function decode(text: string): unknown {
  const unmark = (value: unknown): unknown => {
    if (typeof value === 'string' && value.startsWith('~')) {
      const rest = value.slice(1)
      return rest.startsWith('~') ? rest : BigInt(rest)
    }
    if (typeof value === 'object' && value !== null) {
      const members = value as Record<string, unknown>
      for (const name in members) members[name] = unmark(members[name])
    }
    return value
  }
  if (text === '') return undefined
  return text.startsWith('~') ? unmark(JSON.parse(text.slice(1))) : JSON.parse(text)
}
