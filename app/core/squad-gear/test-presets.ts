import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'

/** Writes preset files as the outside tools keep them, for tests. */
export function putJson(file: string, value: unknown): void {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, JSON.stringify(value))
}

export function xtenderSquad(id: string, heroIds: number[], more: object = {}) {
  const members = heroIds.map(heroId => ({ champ_id: heroId, items: { weapon: heroId * 10, ring: null, banner: 0 } }))
  return { id, name: `Squad ${id}`, members, ...more }
}

export function putGestalProfile(root: string, profile: string, accountId: unknown, payload: object): void {
  const folder = join(root, 'Gestal/accounts', profile)
  putJson(join(folder, 'metadata.json'), { schemaVersion: 2, payload: { raidPlayerId: accountId } })
  putJson(join(folder, 'gear-presets.json'), { schemaVersion: 1, payload: { categories: [], presets: [], ...payload } })
}

/** The tool's database, still open. */
export function openHelperDatabase(root: string, key: string): DatabaseSync {
  const folder = join(root, 'RslHelper/Config')
  mkdirSync(folder, { recursive: true })
  const database = new DatabaseSync(join(folder, `${key}_RSLHelper.db`))
  database.exec(`
    PRAGMA journal_mode = WAL;
    CREATE TABLE TeamNameChampionPresets (ID INTEGER PRIMARY KEY, TeamName, ChampionID, ContentID, weapon_id, helmet_id,
      shield_id, gloves_id, chest_id, boots_id, ring_id, amulett_id, banner_id);
    CREATE TABLE PresetMeta (TeamName, GroupName)`)
  return database
}
