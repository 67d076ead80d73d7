import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import type { DayWindow } from './day-window.ts'

/** What Corvane takes of the machine at some time of the day. */
export interface Costs {
  at: number
  /** Memory of the core, and of the window's page where there is one. */
  heapBytes: { core: number; page: number | null }
  /** The files of the profile with their sizes. */
  files: Record<string, number>
}

setFlagsFromString('--expose-gc')
const collectGarbage: () => void = runInNewContext('gc')

export async function measureCosts(profile: string, window: DayWindow | null): Promise<Costs> {
  const page = window && (await leastOf(window.measureHeap))
  const core = await leastOf(measureCore)
  const names = readdirSync(profile, { recursive: true, encoding: 'utf8' })
  const sizes = names.map(name => [name, statSync(join(profile, name), { throwIfNoEntry: false })?.size ?? 0])
  return { at: Date.now(), heapBytes: { core, page }, files: Object.fromEntries(sizes) }
}

/** The least of several moments: what is read or written in one of them is soon gone. */
async function leastOf(measure: () => number | Promise<number>): Promise<number> {
  let least = Number.POSITIVE_INFINITY
  for (let moment = 0; moment < 5; moment++) {
    await wait(5000)
    least = Math.min(least, await measure())
  }
  return least
}

function measureCore(): number {
  collectGarbage()
  return process.memoryUsage().heapUsed
}
