import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { getHeapSpaceStatistics, setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import type { DayWindow } from './day-window.ts'

/** What Corvane takes of the machine at some time of the day. */
export interface Costs {
  at: number
  memory: Memory
  /** The files of the profile with their sizes. */
  files: Record<string, number>
}

/** In bytes. The core shares its process with those who play the day and keep its books. */
interface Memory {
  /**
   * What the core's scripts hold, the buffers of files and pipes included. Not the code that is made of them: there is
   * more of it with every hour in which they run.
   */
  core: number
  /** Everything that the core's process takes. */
  resident: number
  /** What the window's page holds; null where there is none. */
  page: number | null
}

const MOMENTS = 5
const CODE_SPACE = /code|trusted/

setFlagsFromString('--expose-gc')
const collectGarbage: (options: object) => void = runInNewContext('gc')

export async function measureCosts(profile: string, window: DayWindow | null): Promise<Costs> {
  const moments: Memory[] = []
  while (moments.length < MOMENTS) {
    await wait(5000)
    moments.push({ page: window && (await window.measureHeap()), ...measureCore() })
  }
  // What is read or written in one moment is soon gone.
  const least = (part: keyof Memory) => Math.min(...moments.map(moment => moment[part] ?? 0))
  const memory = { core: least('core'), resident: least('resident'), page: window && least('page') }
  const names = readdirSync(profile, { recursive: true, encoding: 'utf8' })
  const sizes = names.map(name => [name, statSync(join(profile, name), { throwIfNoEntry: false })?.size ?? 0])
  return { at: Date.now(), memory, files: Object.fromEntries(sizes) }
}

function measureCore(): Pick<Memory, 'core' | 'resident'> {
  // So all that is free goes back to the machine.
  collectGarbage({ type: 'major', flavor: 'last-resort' })
  const { arrayBuffers, rss } = process.memoryUsage()
  const spaces = getHeapSpaceStatistics().filter(({ space_name: name }) => !CODE_SPACE.test(name))
  return { core: spaces.reduce((sum, space) => sum + space.space_used_size, arrayBuffers), resident: rss }
}
