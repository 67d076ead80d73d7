import { mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import { createShell } from '../shell/shell.ts'
import { killAll } from './engine/owned-children.ts'
import { Core } from './host/core.ts'
import { prepareDesktopProfile } from './host/profile.ts'
import { isHeadless, readRunMode, refusalOf } from './host/run-mode.ts'

// Windows would look for programs in the current folder first, where anybody may have put one of the same name.
process.env.NoDefaultCurrentDirectoryInExePath = '1'
const shell = createShell()
const switches = process.argv.slice(2)
const mode = readRunMode(switches, process.env, shell.installed)

const refusal = refusalOf(switches)
if (refusal) refuse(refusal)
const profile = fromProfile(() =>
  // A folder of its own lets a smoke run go on beside the operator's copy and touch nothing there.
  mode.smoke ? mkdtempSync(join(shell.folders.temp, 'corva-smoke-')) : prepareDesktopProfile(shell.folders.appData),
)
shell.setUserData(profile)
if (!fromProfile(() => shell.takeInstanceLock())) {
  if (mode.acceptanceScript !== null) refuse('Acceptance requires the desktop single-instance lock.')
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
process.on('exit', () => core.finish())
shell.start()

/** Tells it both ways: an installed build may have no console, and a machine no display. */
function refuse(sentence: string, title = 'Corvane does not start', text = sentence): never {
  console.error(sentence)
  if (!isHeadless(mode)) shell.showErrorBox(title, text)
  return shell.exit(1)
}

/** Without a profile that can be used there is no start, and the operator learns why. */
function fromProfile<T>(prepare: () => T): T {
  try {
    return prepare()
  } catch (error) {
    const { message } = error as Error
    const title = 'Corvane profile setup failed'
    return refuse(`${title}: ${message}`, title, `Close any running Corvane windows and try again.\n\n${message}`)
  }
}
