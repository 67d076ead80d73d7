import type { SquadMember } from '../../shared/squad-gear.ts'
import { readJsonFile } from './source-files.ts'
import {
  assertDistinct,
  type ImportedSquad,
  object,
  PIECES,
  rows,
  squadMember,
  squadMembers,
  squadText,
} from './squad-rules.ts'

const MAX_DEPTH = 64

interface Category {
  id: string
  name: string
  parentId: string | null
}

/** Gestal Desktop keeps a file for each account, with its folders as a tree. */
export function readGestal(path: string): ImportedSquad[] {
  const { schemaVersion, payload } = object(readJsonFile(path))
  if (schemaVersion !== 1) throw new Error('Unsupported Gestal version.')
  const { categories, presets } = object(payload)
  const pathOf = readCategories(categories)
  return rows(presets).map(row => {
    const { id, name, categoryId, champions } = object(row)
    return {
      sourceId: squadText(id),
      name: squadText(name),
      category: pathOf(textOrNull(categoryId)),
      members: squadMembers(champions, memberFrom),
    }
  })
}

/** Answers how to find a category's path, once every category has one. */
function readCategories(value: unknown): (id: string | null) => string[] {
  const categories = rows(value).map((row): Category => {
    const { id, name, parentId } = object(row)
    return { id: squadText(id), name: squadText(name), parentId: textOrNull(parentId) }
  })
  assertDistinct(
    categories.map(category => category.id),
    'Duplicate category ID.',
  )
  const byId = new Map(categories.map(category => [category.id, category]))
  const pathOf = (id: string | null) => {
    const path: string[] = []
    for (let next = id; next !== null; ) {
      const category = byId.get(next)
      // A circle is a path without end.
      if (!category || path.length === MAX_DEPTH) throw new Error('Invalid category graph.')
      path.unshift(category.name)
      next = category.parentId
    }
    return path
  }
  for (const { id } of categories) pathOf(id)
  return pathOf
}

function textOrNull(value: unknown): string | null {
  return value == null ? null : squadText(value)
}

function memberFrom(row: unknown): SquadMember {
  const { heroId, artifactIds } = object(row)
  return squadMember(
    heroId,
    rows(artifactIds, PIECES).filter(artifactId => artifactId !== 0),
  )
}
