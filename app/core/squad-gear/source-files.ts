import { readdirSync, readFileSync, realpathSync } from 'node:fs'
import { dirname, join, sep } from 'node:path'
import { isRecord } from '../../shared/shape.ts'
import type { SquadGearProvider } from '../../shared/squad-gear.ts'
import { statusOf } from '../files/file-cache.ts'
import { RSL_HELPER_ACCOUNT_KEY } from '../observation/snapshot-rules/account-rules.ts'

/** Where Windows lets the outside tools keep their files; absent elsewhere. */
export interface ToolLocations {
  roaming?: string
  local?: string
}

/** A tool's file is not where it is expected, which for a tool that the player does not use is no failure at all. */
export class SquadGearSourceMissing extends Error {}

export const MAX_FILE = 32 * 1024 * 1024

const NOT_FOUND = 'No file found in the default location for this account.'

function defaultFolder(source: SquadGearProvider, { roaming, local }: ToolLocations): string | null {
  if (source === 'gestal') return local ? join(local, 'Gestal', 'accounts') : null
  if (!roaming) return null
  return source === 'xtender' ? join(roaming, 'RSL-Xtender') : join(roaming, 'RslHelper', 'Config')
}

/** The default folder, or the nearest one around it that exists. */
export function pickerFolder(source: SquadGearProvider, locations: ToolLocations): string | null {
  let folder = defaultFolder(source, locations)
  while (folder && !statusOf(folder)?.isDirectory()) {
    const parent = dirname(folder)
    folder = parent === folder ? null : parent
  }
  return folder
}

/** What each tool calls the account's file. */
export function squadGearFileNames(helperAccountKey: string | null): Record<SquadGearProvider, string> {
  const key = isHelperKey(helperAccountKey) ? helperAccountKey : 'um<id>'
  return { xtender: 'squads.json', gestal: 'gear-presets.json', 'rsl-helper': `${key}_RSLHelper.db` }
}

function isHelperKey(key: string | null): key is string {
  return key !== null && RSL_HELPER_ACCOUNT_KEY.test(key)
}

/** The account's file where the tool itself keeps it. */
export function findDefault(
  source: SquadGearProvider,
  accountId: number,
  helperAccountKey: string | null,
  locations: ToolLocations,
): string {
  if (source === 'rsl-helper' && !isHelperKey(helperAccountKey))
    throw new SquadGearSourceMissing('RSL Helper account key is unavailable.')
  const folder = defaultFolder(source, locations)
  const name = squadGearFileNames(helperAccountKey)[source]
  const found = folder && (source === 'gestal' ? findProfile(folder, name, accountId) : fileWithin(folder, name))
  if (found) return found
  throw new SquadGearSourceMissing(source === 'rsl-helper' ? `No ${name} found in the default location.` : NOT_FOUND)
}

/** Every profile of the tool has a folder of its own, which names its account. */
function findProfile(folder: string, name: string, accountId: number): string | null {
  const profiles = statusOf(folder)?.isDirectory() ? readdirSync(folder) : []
  const files = profiles.flatMap(profile => {
    const file = fileWithin(folder, join(profile, name))
    return file && belongsTo(join(folder, profile, 'metadata.json'), accountId) ? [file] : []
  })
  if (files.length > 1) throw new Error('Multiple default files match this account. Select a file.')
  return files[0] ?? null
}

function belongsTo(metadataFile: string, accountId: number): boolean {
  if (!statusOf(metadataFile)) return false
  try {
    const metadata = readJsonFile(metadataFile)
    if (!isRecord(metadata) || metadata.schemaVersion !== 2 || !isRecord(metadata.payload)) return false
    const { raidPlayerId } = metadata.payload
    return raidPlayerId === accountId || raidPlayerId === String(accountId)
  } catch (error) {
    if (error instanceof SyntaxError) return false
    throw error
  }
}

/** A file of the tool's own folder; a link that leads out of that folder is none. */
function fileWithin(folder: string, name: string): string | null {
  const path = join(folder, name)
  return isFile(path) && realpathSync(path).startsWith(realpathSync(folder) + sep) ? path : null
}

export function isFile(path: string): boolean {
  return statusOf(path)?.isFile() ?? false
}

/** Looks at the size first: what others wrote may have any. */
export function assertFileWithin(path: string, maxBytes: number, refusal: string): void {
  const status = statusOf(path)
  if (!status?.isFile() || status.size > maxBytes) throw new Error(refusal)
}

export function readJsonFile(path: string): unknown {
  assertFileWithin(path, MAX_FILE, 'Invalid or oversized source file.')
  // Unlike others, this decoder takes a byte-order mark for no part of the text.
  return JSON.parse(new TextDecoder().decode(readFileSync(path)))
}
