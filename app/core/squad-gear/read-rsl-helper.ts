import { copyFileSync, existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { statKey } from '../files/file-cache.ts'
import { assertFileWithin, MAX_FILE } from './source-files.ts'
import {
  assertDistinct,
  type ImportedSquad,
  MAX_ROWS,
  numericId,
  squadMember,
  squadMembers,
  squadText,
} from './squad-rules.ts'

const SLOTS = [
  'weapon_id',
  'helmet_id',
  'shield_id',
  'gloves_id',
  'chest_id',
  'boots_id',
  'ring_id',
  'amulett_id',
  'banner_id',
]

type Row = Record<string, unknown>

const MAX_DATABASE_BYTES = 16 * MAX_FILE

/** Finds a view, or a column that is computed whenever it is read. */
const COMPUTED = `
  SELECT 1 FROM pragma_table_list(?1) AS entry, pragma_table_xinfo(?1) AS part
  WHERE entry.type <> 'table' OR part.hidden = 2`

/** RSL Helper keeps a database for each account, with a row for each champion of a team. */
export function readRslHelper(path: string): ImportedSquad[] {
  const { presets, groups } = withCopy(path, connection => ({
    presets: readRows(connection, 'TeamNameChampionPresets', ['ID', 'TeamName', 'ChampionID', ...SLOTS]),
    groups: readRows(connection, 'PresetMeta', ['TeamName', 'GroupName']),
  }))
  const categories = readCategories(groups)
  const teams = Map.groupBy(presets, row => squadText(row.TeamName))
  return [...teams].map(([name, team]) => ({
    sourceId: name,
    name,
    category: categories.get(name) ?? [],
    members: squadMembers(team, row => memberFrom(row as Row)),
    rowIds: team.map(row => numericId(row.ID)),
  }))
}

/**
 * SQLite leaves files beside a database that it opens, and the tool may be at work on it: so a copy is read, with the
 * log of what has not reached the database yet.
 */
function withCopy<R>(path: string, read: (connection: DatabaseSync) => R): R {
  const folder = mkdtempSync(join(tmpdir(), 'corva-presets-'))
  try {
    const copy = join(folder, 'presets.db')
    copyDatabase(path, copy)
    const connection = new DatabaseSync(copy, { readOnly: true })
    try {
      return read(connection)
    } finally {
      connection.close()
    }
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

function copyDatabase(path: string, copy: string): void {
  const parts = ['', ...['-wal', '-journal'].filter(log => existsSync(path + log))]
  const fingerprint = () => parts.map(part => statKey(path + part)).join()
  const before = fingerprint()
  for (const part of parts) {
    assertFileWithin(path + part, MAX_DATABASE_BYTES, 'Invalid or oversized source database.')
    copyFileSync(path + part, copy + part)
  }
  if (fingerprint() !== before) throw new Error('The source database changed while it was read. Try again.')
}

function readRows(connection: DatabaseSync, table: string, columns: string[]): Row[] {
  // What is computed can take forever, and a thread at work in SQLite cannot be stopped.
  if (connection.prepare(COMPUTED).get(table)) throw new Error('The source database computes its rows.')
  const rows = connection.prepare(`SELECT ${columns.join(', ')} FROM ${table} LIMIT ${MAX_ROWS + 1}`).all()
  if (rows.length > MAX_ROWS) throw new Error('Oversized source database.')
  return rows
}

function readCategories(groups: Row[]): Map<string, string[]> {
  const names = groups.map(row => squadText(row.TeamName))
  assertDistinct(names, 'Duplicate team metadata.')
  return new Map(
    groups.map(({ GroupName: group }, index) => [
      names[index] as string,
      group === null || group === '' ? [] : [squadText(group)],
    ]),
  )
}

function memberFrom(row: Row): ReturnType<typeof squadMember> {
  const artifactIds = SLOTS.map(slot => row[slot]).filter(artifactId => artifactId !== null && artifactId !== 0)
  return squadMember(row.ChampionID, artifactIds)
}
