import type { SquadMember } from '../../shared/squad-gear.ts'
import { readJsonFile } from './source-files.ts'
import { type ImportedSquad, object, rows, squadMember, squadMembers, squadText } from './squad-rules.ts'

const SLOTS = ['weapon', 'helmet', 'shield', 'gloves', 'clothes', 'boots', 'ring', 'cloak', 'banner']

/** RSL-Xtender keeps all accounts in one file. */
export function readXtender(path: string, accountId: number): ImportedSquad[] {
  const accounts = object(readJsonFile(path))
  const key = String(accountId)
  if (!Object.hasOwn(accounts, key)) throw new Error('Xtender account is absent from source.')
  const account = object(accounts[key])
  if (account.version !== 1) throw new Error('Unsupported Xtender version.')
  return rows(account.squads).map(row => {
    const { id, name, category, subcategory, members } = object(row)
    return {
      sourceId: squadText(id),
      name: squadText(name),
      category: [category, subcategory].filter(folder => folder != null && folder !== '').map(squadText),
      members: squadMembers(members, memberFrom),
    }
  })
}

function memberFrom(row: unknown): SquadMember {
  const { champ_id: heroId, items } = object(row)
  const pieces = Object.entries(object(items))
  if (pieces.some(([slot]) => !SLOTS.includes(slot))) throw new Error('Unknown Xtender gear slot.')
  const artifactIds = pieces
    .map(([, artifactId]) => artifactId)
    .filter(artifactId => artifactId !== null && artifactId !== 0)
  return squadMember(heroId, artifactIds)
}
