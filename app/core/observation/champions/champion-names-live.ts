import { readFileSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { ChampionCatalog } from '../../../shared/champions.ts'
import { isRecord } from '../../../shared/shape.ts'
import { writeCached } from '../../files/durable-file.ts'
import { showsSentinels } from './champion-names.ts'
import { type Candidate, candidateCachePaths, type DecodedFile } from './static-data-files.ts'

interface CatalogSource {
  /** The user's LocalLow folder. */
  root?: string
  /** File that keeps the result for later launches. */
  diskCache: string
}

const CATALOG_CACHE_VERSION = 1

export function defaultLocalLowRoot(): string {
  return join(homedir(), 'AppData', 'LocalLow')
}

/** The installed game's champions, loaded when they are first asked for. Everyone gets the one result of that load. */
export function championCatalog(source: CatalogSource): () => Promise<ChampionCatalog | null> {
  let load: Promise<ChampionCatalog | null> | undefined
  return () => {
    load ??= loadLiveChampionNamesAsync(source)
    return load
  }
}

/** Null when there is no game, or none whose data this build understands. Never fails. */
export async function loadLiveChampionNamesAsync({
  root = defaultLocalLowRoot(),
  diskCache,
}: CatalogSource): Promise<ChampionCatalog | null> {
  const candidates = candidateCachePaths(root)
  const [newest] = candidates
  if (!newest) return null
  const known = readDiskCache(diskCache, newest)
  if (known) return known
  const decoded = await decodeInWorker(candidates)
  if (!decoded) return null
  const kept = JSON.stringify({ cacheVersion: CATALOG_CACHE_VERSION, ...decoded })
  // Without the file the next launch decodes again, which is all that a failure costs.
  await writeCached(diskCache, kept).catch(() => {})
  return decoded.result
}

/** Null unless the file holds what was decoded from exactly this source, unchanged since. */
function readDiskCache(diskCache: string, { path, gameVersion }: Candidate): ChampionCatalog | null {
  try {
    const { mtimeMs, size } = statSync(path)
    const kept = JSON.parse(readFileSync(diskCache, 'utf8'))
    const source = { cacheVersion: CATALOG_CACHE_VERSION, sourcePath: path, gameVersion, mtimeMs, size }
    const isCurrent = Object.entries(source).every(([name, value]) => kept[name] === value)
    return isCurrent && isRecord(kept.result.provenance) && showsSentinels(kept.result) ? kept.result : null
  } catch {
    return null
  }
}

/** A file of up to 128 MB is no work for the event loop. */
function decodeInWorker(candidates: Candidate[]): Promise<DecodedFile | null> {
  return new Promise<DecodedFile | null>(resolve => {
    const worker = new Worker(new URL('./champion-names-worker.ts', import.meta.url), { workerData: candidates })
    worker.once('message', resolve)
    worker.once('error', () => resolve(null))
    worker.once('exit', () => resolve(null))
  }).catch(() => null)
}
