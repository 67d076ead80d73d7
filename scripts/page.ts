import { globSync, readdirSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { onceAmongAll, run } from './work.mjs'

/** Goes when a build begins and comes when all its files are there, however many look at them meanwhile. */
const built = 'app/dist/built'
const sources = ['app/ui', 'app/shared', ...globSync('app/*.json'), 'package-lock.json', 'vite.config.ts']

/** Builds the window's page when one of its sources is newer than the build. */
export function buildPage(): Promise<void> {
  return onceAmongAll('page', pageIsCurrent, async () => {
    const started = new Date()
    await run(process.execPath, ['node_modules/vite/bin/vite.js', 'build'])
    writeFileSync(built, '')
    // A source that was saved during the build counts as newer than the build.
    utimesSync(built, started, started)
  })
}

function pageIsCurrent(): boolean {
  const time = statSync(built, { throwIfNoEntry: false })?.mtimeMs
  return time !== undefined && Math.max(...sources.map(newest)) < time
}

/** Folders count too: theirs is the time of the last removal. */
function newest(path: string): number {
  const status = statSync(path)
  if (!status.isDirectory()) return status.mtimeMs
  return Math.max(status.mtimeMs, ...readdirSync(path).map(name => newest(join(path, name))))
}
