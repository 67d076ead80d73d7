import { mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import { createShell } from '../shell/shell.ts'
import { killAll } from './engine/owned-children.ts'
import { Core } from './host/core.ts'
import { prepareDesktopProfile } from './host/profile.ts'
import { readRunMode } from './host/run-mode.ts'

const shell = createShell()
const mode = readRunMode(process.argv.slice(2), process.env, shell.installed)
const acceptance = mode.acceptanceScript !== null

if (mode.acceptanceScript === '' || (acceptance && mode.smoke))
  refuse('Acceptance requires a script path and cannot run with --smoke.')
const profile = await openProfile()
shell.setUserData(profile)
if (!(await shell.takeInstanceLock())) {
  if (acceptance) refuse('Acceptance requires the desktop single-instance lock.')
  shell.exit(0)
}

const core = new Core({
  shell,
  mode,
  profile,
  demo: mode.demo ? await import('./observation/demo-fixtures.ts') : null,
})
shell.on('ready', () => core.start())
shell.on('activate', () => core.openWindow())
shell.on('allWindowsClosed', () => shell.quit())
shell.on('beforeQuit', () => core.stop())
// Whatever ends the core, nothing that it started plays on without it.
process.on('exit', killAll)
shell.start()

function refuse(sentence: string): never {
  console.error(sentence)
  return shell.exit(1)
}

/** A smoke run gets a folder of its own, so that it can run beside the operator's copy and touches nothing there. */
async function openProfile(): Promise<string> {
  if (mode.smoke) return mkdtempSync(join(shell.folders.temp, 'corva-smoke-'))
  try {
    return prepareDesktopProfile(shell.folders.appData)
  } catch (error) {
    const { message } = error as Error
    console.error(`Corvane profile setup failed: ${message}`)
    if (!acceptance)
      await shell.showErrorBox(
        'Corvane profile setup failed',
        `Close any running Corvane windows and try again.\n\n${message}`,
      )
    return shell.exit(1)
  }
}
