import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

/**
 * Puts a file in place whole: readers, and a start after a crash, find the old content or the new, never a part.
 * The temporary file is flushed before the rename, because a rename can reach the disk before the content does.
 */
export function writeDurably(file: string, content: string | Uint8Array, temporary = `${file}.tmp`): void {
  mkdirSync(dirname(file), { recursive: true })
  const handle = openSync(temporary, 'w')
  try {
    writeFileSync(handle, content)
    fsyncSync(handle)
  } finally {
    closeSync(handle)
  }
  renameSync(temporary, file)
}
