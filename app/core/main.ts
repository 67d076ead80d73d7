import { mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import { createShell } from '../shell/shell.ts'
import { killAll } from './engine/owned-children.ts'
import { Core } from './host/core.ts'
import { prepareDesktopProfile } from './host/profile.ts'
import { isHeadless, readRunMode } from './host/run-mode.ts'

// Windows would look for programs in the current folder first, where anybody may have put one of the same name.
process.env.NoDefaultCurrentDirectoryInExePath = '1'
const shell = createShell()
const mode = readRunMode(process.argv.slice(2), process.env, shell.installed)
const acceptance = mode.acceptanceScript !== null

if (mode.acceptanceScript === '' || (acceptance && mode.smoke))
  refuse('Acceptance requires a script path and cannot run with --smoke.')
const profile = fromProfile(() =>
  // A folder of its own lets a smoke run go on beside the operator's copy and touch nothing there.
  mode.smoke ? mkdtempSync(join(shell.folders.temp, 'corva-smoke-')) : prepareDesktopProfile(shell.folders.appData),
)
shell.setUserData(profile)
if (!fromProfile(() => shell.takeInstanceLock())) {
  if (acceptance) refuse('Acceptance requires the desktop single-instance lock.')
  shell.exit(0)
}

const demo = mode.demo ? await import('./observation/demo-fixtures.ts') : null
const core = fromProfile(() => new Core({ shell, mode, profile, demo }))
shell.on('ready', () => core.start())
// A run with a script of its own ends with its window.
shell.on('activate', () => (isHeadless(mode) ? shell.quit() : core.openWindow()))
shell.on('allWindowsClosed', () => shell.quit())
shell.on('beforeQuit', () => core.stop())
// Whatever ends the core, nothing that it started plays on without it.
process.on('exit', killAll)
shell.start()

function refuse(sentence: string): never {
  console.error(sentence)
  return shell.exit(1)
}

/** Without a profile that can be used there is no start, and the operator learns why. */
function fromProfile<T>(prepare: () => T): T {
  try {
    return prepare()
  } catch (error) {
    const { message } = error as Error
    console.error(`Corvane profile setup failed: ${message}`)
    if (!isHeadless(mode))
      shell.showErrorBox(
        'Corvane profile setup failed',
        `Close any running Corvane windows and try again.\n\n${message}`,
      )
    return shell.exit(1)
  }
}
