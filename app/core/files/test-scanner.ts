import fs, { type PathLike, statSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import type { TestContext } from 'node:test'

/** Until the test ends, a virus scanner has each new file of the folder open for so long. */
export function scanNewFiles(t: TestContext, folder: string, scanMs: number): void {
  const { renameSync } = fs
  t.mock.method(fs, 'renameSync', (from: PathLike, to: PathLike) => {
    if (String(from).startsWith(folder) && Date.now() - statSync(from).mtimeMs < scanMs)
      throw Object.assign(new Error('EPERM: operation not permitted, rename'), { code: 'EPERM' })
    renameSync(from, to)
  })
  syncBuiltinESMExports()
  t.after(() => {
    t.mock.restoreAll()
    syncBuiltinESMExports()
  })
}
