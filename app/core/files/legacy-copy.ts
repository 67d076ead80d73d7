import { closeSync, cpSync, existsSync, fsyncSync, mkdirSync, openSync, readdirSync, rmSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { flushFolder, moveDurably } from './durable-file.ts'

/**
 * Brings a file or folder of an earlier layout to its place, once; neither side is ever overwritten. The copy grows
 * beside its destination and is renamed last, so that a copy that breaks off is made again at the next start.
 */
export function migrateLegacyData(
  destination: string,
  legacy: string,
  log: (line: string) => void = console.error,
): boolean {
  // What was taken over from the copy leaves it under the second name.
  const isThere = [destination, `${destination}.imported`].some(path => existsSync(path))
  if (isThere || !existsSync(legacy)) return false
  // Without its log, a database would lose committed rows or keep half a write; so the log has to be there first.
  const logs = ['-wal', '-journal'].filter(suffix => existsSync(legacy + suffix))
  const parts = [...logs, '']
  const beside = (suffix: string) => `${destination}.copying${suffix}`
  try {
    mkdirSync(dirname(destination), { recursive: true })
    for (const suffix of parts) {
      rmSync(beside(suffix), { recursive: true, force: true })
      cpSync(legacy + suffix, beside(suffix), { recursive: true })
      flush(beside(suffix))
    }
    for (const suffix of parts) moveDurably(beside(suffix), destination + suffix)
    log(`resource-history: migrated legacy state from ${legacy} to ${destination}`)
    return true
  } catch (error) {
    for (const left of [...parts.map(beside), ...logs.map(suffix => destination + suffix)]) discard(left)
    log(
      `resource-history: legacy state migration from ${legacy} failed (${(error as Error).message}); starting fresh at ${destination}`,
    )
    return false
  }
}

function flush(path: string): void {
  if (statSync(path).isDirectory()) {
    for (const name of readdirSync(path)) flush(join(path, name))
    flushFolder(path)
    return
  }
  const handle = openSync(path, 'r+')
  fsyncSync(handle)
  closeSync(handle)
}

/** What another program holds open stays for now; the next start makes the copy anew over it. */
function discard(path: string): void {
  try {
    rmSync(path, { recursive: true, force: true })
  } catch {}
}
