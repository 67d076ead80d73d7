import type { Readable } from 'node:stream'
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

/** Starts the engine as the observer of one game client and waits for its ready line. */
export async function spawnEngineChild({
  pid,
  exe,
  variables,
  after,
  pending,
}: ObserverStart): Promise<StartedObserver | CodedMessage> {
  const exited = (exit: string) => ({ code: 'ENGINE_SPAWN_EXIT', message: MESSAGE.ENGINE_SPAWN_EXIT(pid, exit) })
  let child: EngineProcess
  try {
    child = new EngineProcess(exe, ['--observe', String(pid)], variables)
  } catch (error) {
    return exited(launchFailure(error as NodeJS.ErrnoException))
  }
  pending.add(child)
  child.stderr.resume()
  let cancelTimeout = () => {}
  const timeout = new Promise<null>(resolve => {
    cancelTimeout = after(READY_TIMEOUT_MS, () => resolve(null))
  })
  const outcome = await Promise.race([firstLine(child.stdout).then(parseReadyLine), timeout, child.ended])
  cancelTimeout()
  if (outcome === null) {
    child.kill()
    await child.ended
  }
  pending.delete(child)
  if (typeof outcome === 'number') return { child, port: outcome }
  if (outcome === null) return { code: 'ENGINE_SPAWN_NO_READY_LINE', message: MESSAGE.ENGINE_SPAWN_NO_READY_LINE(pid) }
  return exited(outcome.launchError ? launchFailure(outcome.launchError) : String(outcome.exitCode))
}

function launchFailure({ code = 'SPAWN_ERROR', message }: NodeJS.ErrnoException): string {
  return `${code} (spawn failed: ${truncate(message)})`
}

/** The text before the first line feed; what comes later is read and dropped. */
function firstLine(output: Readable): Promise<string> {
  let text = ''
  output.setEncoding('utf8')
  return new Promise(resolve => {
    output.on('data', function collect(chunk: string) {
      text += chunk
      const end = text.indexOf('\n')
      if (end < 0) return
      output.off('data', collect)
      output.resume()
      resolve(text.slice(0, end))
    })
  })
}

/** The announced port, or null for any other line. */
export function parseReadyLine(line: string): number | null {
  const port = Number(/^HOST_READY (\d+)$/.exec(line.trim())?.[1])
  return port >= 1 && port <= 65_535 ? port : null
}
