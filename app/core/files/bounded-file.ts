import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { isAbsolute, relative, sep } from 'node:path'

/** The bytes of a file; null when it is longer than that, even if it grows meanwhile, or no regular file. */
export async function readBounded(file: string, maxBytes: number): Promise<Buffer | null> {
  const status = await stat(file)
  if (!status.isFile() || status.size > maxBytes) return null
  const stream = createReadStream(file, { end: maxBytes, highWaterMark: 1024 * 1024 })
  const bytes = Buffer.concat(await Array.fromAsync(stream))
  return bytes.length > maxBytes ? null : bytes
}

/** Both as `realpath` tells them: a link within the folder may lead out of it. */
export function isInside(folder: string, file: string): boolean {
  const path = relative(folder, file)
  return path !== '' && path !== '..' && !path.startsWith(`..${sep}`) && !isAbsolute(path)
}
