import type { CodedMessage } from '../../shared/observation.ts'
import type { After } from '../engine/after.ts'
import { EngineProcess } from '../engine/engine-process.ts'
import { MESSAGE, truncate } from './observer-failures.ts'

interface ObserverStart {
  pid: number
  exe: string
  variables: Record<string, string>
  after: After
  /** Holds the process while it has not announced its port yet. */
  pending: Set<EngineProcess>
}

type StartedObserver = { child: EngineProcess; port: number }

const READY_TIMEOUT_MS = 15_000
const MAX_READY_LINE_LENGTH = 1000

/** Starts the engine as the observer of one game client and waits for its ready line. */
export async function spawnEngineChild({
  pid,
  exe,
  variables,
  after,
  pending,
}: ObserverStart): Promise<StartedObserver | CodedMessage> {
  const ready = Promise.withResolvers<number | null>()
  const child = new EngineProcess(exe, ['--observe', String(pid)], {
    variables,
    maxLineLength: MAX_READY_LINE_LENGTH,
    onOutput: ({ from, text, line }) => {
      // Of a line that ended with the process, its exit tells more. One that is too long is given up at once.
      const isFirstLine = line !== null || text.length > MAX_READY_LINE_LENGTH
      if (from === 'stdout' && isFirstLine) ready.resolve(parseReadyLine(line ?? ''))
    },
  })
  pending.add(child)
  const cancelTimeout = after(READY_TIMEOUT_MS, () => ready.resolve(null))
  const outcome = await Promise.race([ready.promise, child.ended])
  cancelTimeout()
  if (outcome === null) {
    child.kill()
    await child.ended
  }
  pending.delete(child)
  if (typeof outcome === 'number') return { child, port: outcome }
  if (outcome === null) return { code: 'ENGINE_SPAWN_NO_READY_LINE', message: MESSAGE.ENGINE_SPAWN_NO_READY_LINE(pid) }
  const exit = outcome.launchError ? launchFailure(outcome.launchError) : String(outcome.exitCode)
  return { code: 'ENGINE_SPAWN_EXIT', message: MESSAGE.ENGINE_SPAWN_EXIT(pid, exit) }
}

function launchFailure({ code = 'SPAWN_ERROR', message }: NodeJS.ErrnoException): string {
  return `${code} (spawn failed: ${truncate(message)})`
}

/** The announced port, or null for any other line. */
export function parseReadyLine(line: string): number | null {
  const port = Number(/^HOST_READY (\d+)$/.exec(line.trim())?.[1])
  return port >= 1 && port <= 65_535 ? port : null
}
