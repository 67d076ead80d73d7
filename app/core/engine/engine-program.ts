import { join, resolve } from 'node:path'
import type { Shell } from '../../shell/platform.ts'

const PROGRAM = 'Corvane.Engine.Cli.exe'

/** Where the engine program is: as the environment says, else where an installed build or a checkout keeps it. */
export function engineExePath({ installed, folders }: Pick<Shell, 'installed' | 'folders'>): string {
  const { CORVA_ENGINE_EXE_PATH } = process.env
  // The engine runs in its own folder, from where a relative path would lead elsewhere.
  if (CORVA_ENGINE_EXE_PATH) return resolve(CORVA_ENGINE_EXE_PATH)
  return installed
    ? join(folders.resources, 'engine', PROGRAM)
    : join(folders.projectRoot, 'artifacts', 'desktop-engine', PROGRAM)
}

/** What back-off leaves between the restarts of a failing engine process. */
export function recoveryDelay(attempt: number): number {
  return Math.min(2000 * 2 ** attempt, 30_000)
}
