import { type Dirent, readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { ChampionCatalog } from '../../../shared/champions.ts'
import { decodeChampionNames } from './champion-names.ts'

/** One of the game's static-data files. */
export interface Candidate {
  path: string
  gameVersion: string
}

/** What a file looked like just before it was decoded, and what it held. */
export interface DecodedFile {
  sourcePath: string
  gameVersion: string
  mtimeMs: number
  size: number
  result: ChampionCatalog
}

/** The static-data files of every installed game below the user's LocalLow folder, newest first. */
export function candidateCachePaths(root: string): Candidate[] {
  const publisher = join(root, 'Plarium')
  const games = foldersOf(publisher).filter(name => /raid/i.test(name))
  const files = games.flatMap(game => {
    const staticData = join(publisher, game, 'static-data')
    return foldersOf(staticData).flatMap(gameVersion => filesOf(join(staticData, gameVersion), gameVersion))
  })
  files.sort((one, other) => compareVersions(other.gameVersion, one.gameVersion) || other.mtimeMs - one.mtimeMs)
  return files.map(({ path, gameVersion }) => ({ path, gameVersion }))
}

/** The first file that can be read and decoded. */
export function decodeNewest(candidates: Candidate[]): DecodedFile | null {
  for (const { path, gameVersion } of candidates) {
    try {
      const { mtimeMs, size } = statSync(path)
      const result = decodeChampionNames(readFileSync(path))
      if (!result) continue
      result.provenance.gameVersion = gameVersion
      return { sourcePath: path, gameVersion, mtimeMs, size, result }
    } catch {
      // A file that cannot be read is passed over like one that cannot be decoded.
    }
  }
  return null
}

function filesOf(folder: string, gameVersion: string): (Candidate & { mtimeMs: number })[] {
  return entriesOf(folder)
    .filter(entry => entry.isFile() && /^[0-9a-f]{16,64}$/i.test(entry.name))
    .map(entry => join(folder, entry.name))
    .map(path => ({ path, gameVersion, mtimeMs: modifiedAt(path) }))
}

/** A file that says nothing about itself counts as the oldest. */
function modifiedAt(path: string): number {
  try {
    return statSync(path).mtimeMs
  } catch {
    return 0
  }
}

function foldersOf(folder: string): string[] {
  return entriesOf(folder)
    .filter(entry => entry.isDirectory())
    .map(entry => entry.name)
}

/** A folder that cannot be listed holds nothing. */
function entriesOf(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
  } catch {
    return []
  }
}

function compareVersions(one: string, other: string): number {
  const left = numbersOf(one)
  const right = numbersOf(other)
  for (let index = 0; index < Math.max(left.length, right.length); index++) {
    const difference = (left[index] ?? 0) - (right[index] ?? 0)
    if (difference) return difference
  }
  return 0
}

/** Each piece counts as the number that it begins with. */
function numbersOf(version: string): number[] {
  return version.split(/[._-]/).map(piece => Number(/^\d*/.exec(piece)?.[0]))
}
