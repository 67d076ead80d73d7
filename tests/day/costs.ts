import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'

/** What Corvane takes of the machine at some time of the day. */
export interface Costs {
  at: number
  heapBytes: number
  /** The files of the profile with their sizes. */
  files: Record<string, number>
}

setFlagsFromString('--expose-gc')
const collectGarbage: () => void = runInNewContext('gc')

export function measureCosts(profile: string): Costs {
  collectGarbage()
  const names = readdirSync(profile, { recursive: true, encoding: 'utf8' })
  const sizes = names.map(name => [name, statSync(join(profile, name), { throwIfNoEntry: false })?.size ?? 0])
  return { at: Date.now(), heapBytes: process.memoryUsage().heapUsed, files: Object.fromEntries(sizes) }
}
