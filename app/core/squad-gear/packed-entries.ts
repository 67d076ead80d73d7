import { isRecord } from '../../shared/shape.ts'
import { ownTurn } from '../engine/own-turn.ts'
import { deepFreeze } from '../files/file-cache.ts'
import type { CatalogEntries } from './catalog-file.ts'

/**
 * Some entries of the catalog on their way to another thread: large ones in texts that are each read in no time. As bytes
 * they change hands without being copied.
 */
export type PackedEntries = { accountId: string; entry: unknown; squads: Uint8Array<ArrayBuffer>[] }[]

const MAX_TEXT = 256 * 1024

export function pack(entries: CatalogEntries, accountIds: string[]): PackedEntries {
  return accountIds.map(accountId => {
    const entry = entries[accountId]
    if (!isRecord(entry) || !Array.isArray(entry.squads)) return { accountId, entry, squads: [] }
    return { accountId, entry: { ...entry, squads: [] }, squads: listsOf(entry.squads) }
  })
}

function listsOf(squads: unknown[]): Uint8Array<ArrayBuffer>[] {
  const lists: string[][] = []
  let room = 0
  for (const squad of squads) {
    const text = JSON.stringify(squad)
    if (text.length > room) {
      lists.push([])
      room = MAX_TEXT
    }
    lists.at(-1)?.push(text)
    room -= text.length
  }
  return lists.map(list => new TextEncoder().encode(`[${list.join()}]`))
}

/** The entries as they were, frozen. Everything else in this thread gets its turn in between. */
export async function unpack(packed: PackedEntries): Promise<CatalogEntries> {
  const entries: Record<string, unknown> = {}
  for (const { accountId, entry, squads: texts } of packed) {
    const squads: unknown[] = []
    for (const text of texts) {
      await ownTurn()
      squads.push(...deepFreeze(JSON.parse(new TextDecoder().decode(text))))
    }
    const isLarge = texts.length > 0
    entries[accountId] = deepFreeze(isLarge ? { ...(entry as object), squads: Object.freeze(squads) } : entry)
  }
  return entries
}
