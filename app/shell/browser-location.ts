import { spawnSync } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

/** The program of the Chromium-family browser that this machine has; `CORVA_BROWSER` names another one. */
export function findBrowser(): string {
  const program = process.env.CORVA_BROWSER || (process.platform === 'win32' ? onWindows() : onPath())
  if (!program) throw new Error('No browser was found: install Microsoft Edge, Google Chrome or Chromium.')
  return program
}

function onPath(): string | undefined {
  const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  return names.flatMap(name => folders.map(folder => join(folder, name))).find(isProgram)
}

function onWindows(): string | undefined {
  const { 'ProgramFiles(x86)': programs32, ProgramFiles: programs, LOCALAPPDATA: own } = process.env
  const folders = [programs32, programs, own].filter(folder => folder !== undefined)
  const places = ['Microsoft\\Edge\\Application\\msedge.exe', 'Google\\Chrome\\Application\\chrome.exe']
  return (
    places.flatMap(place => folders.map(folder => join(folder, place))).find(isProgram) ??
    ['msedge.exe', 'chrome.exe'].map(registeredPath).find(path => path !== undefined && isProgram(path)) ??
    folders.map(folder => join(folder, 'Chromium\\Application\\chrome.exe')).find(isProgram)
  )
}

/** The place under which an installer registered its program. */
function registeredPath(program: string): string | undefined {
  const key = `SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\App Paths\\${program}`
  for (const root of ['HKCU', 'HKLM']) {
    const { stdout } = spawnSync('reg.exe', ['query', `${root}\\${key}`, '/ve'], {
      encoding: 'utf8',
      windowsHide: true,
    })
    const path = /REG_SZ\s+(.+)/.exec(stdout ?? '')?.[1]
    if (path) return path.trim().replaceAll('"', '')
  }
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
