import { existsSync, readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type { Folders } from './platform.ts'

interface Build {
  folders: Folders
  installed: boolean
  version: string
}

/** A packaged build holds `resources/installed.json` with its version; everything else is a checkout. */
export function describeBuild(projectRoot: string): Build {
  const packaged = join(projectRoot, 'resources')
  const marker = join(packaged, 'installed.json')
  const installed = existsSync(marker)
  const { version } = JSON.parse(readFileSync(installed ? marker : join(projectRoot, 'package.json'), 'utf8'))
  const home = homedir()
  const folders = {
    // Programs that run in folders of their own are told paths in it.
    appData: resolve(roamingData(home)),
    temp: tmpdir(),
    downloads: join(home, 'Downloads'),
    home,
    resources: installed ? packaged : projectRoot,
    projectRoot,
  }
  return { folders, installed, version }
}

function roamingData(home: string): string {
  if (process.platform === 'win32') return process.env.APPDATA || join(home, 'AppData', 'Roaming')
  return process.env.XDG_CONFIG_HOME || join(home, '.config')
}
