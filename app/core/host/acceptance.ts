import { readFile } from 'node:fs/promises'
import type { ObservationMode } from '../../shared/observation.ts'
import { MINUTE_MS } from '../../shared/time.ts'
import type { AppWindow, Shell } from '../../shell/platform.ts'

const DEADLINE_MS = 30 * MINUTE_MS

interface Options {
  shell: Pick<Shell, 'quit' | 'exitCode'>
  window: Pick<AppWindow, 'loaded' | 'run'>
  scriptPath: string
  mode: ObservationMode
  deadlineMs?: number
}

/** Runs a script in the window's page, prints its evidence as one line and quits. */
export async function runAcceptance({
  shell,
  window,
  scriptPath,
  mode,
  deadlineMs = DEADLINE_MS,
}: Options): Promise<void> {
  let deadline: NodeJS.Timeout | undefined
  // Whatever ends the run before its evidence is there ends it as a failure.
  shell.exitCode = 1
  try {
    const late = new Promise<never>((_, reject) => {
      deadline = setTimeout(() => reject(new Error('Acceptance script exceeded 30 minutes.')), deadlineMs)
    })
    const result = await Promise.race([evidence(window, scriptPath), late])
    console.log(`ACCEPTANCE_RESULT ${JSON.stringify({ mode, result }, withWholeNumbers)}`)
    shell.exitCode = 0
  } catch (error) {
    console.error(`ACCEPTANCE_ERROR ${JSON.stringify({ mode, error: String(error) })}`)
  } finally {
    clearTimeout(deadline)
    shell.quit()
  }
}

async function evidence(window: Options['window'], scriptPath: string): Promise<unknown> {
  const [script] = await Promise.all([readFile(scriptPath, 'utf8'), window.loaded])
  const result = await window.run(script)
  if (result === undefined) throw new Error('Acceptance script must return its evidence.')
  return result
}

/** Numbers beyond the exact range of the others come as big integers, which JSON knows as numbers like any other. */
function withWholeNumbers(_name: string, value: unknown): unknown {
  return typeof value === 'bigint' ? JSON.rawJSON(String(value)) : value
}
