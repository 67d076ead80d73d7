import { existsSync, readFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { onceAmongAll, run } from './work.mjs'

/** Makes sure that the browser which shows the window is there. */
export async function needBrowser(): Promise<void> {
  if (browserIsThere()) return
  if (!isDebianRoot())
    throw new Error('Corvane shows its window in Edge, Chrome or Chromium: install one, or name it in CORVA_BROWSER.')
  await onceAmongAll('browser', browserIsThere, installChromium)
}

function browserIsThere(): boolean {
  return (
    Boolean(process.env.CORVA_BROWSER) ||
    (process.env.PATH ?? '').split(delimiter).some(folder => existsSync(join(folder, 'chromium')))
  )
}

function isDebianRoot(): boolean {
  return process.getuid?.() === 0 && /^ID=debian$/m.test(readFileSync('/etc/os-release', 'utf8'))
}

async function installChromium(): Promise<void> {
  console.error('Installing Chromium.')
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const install = () => run('apt-get', ['install', '--yes', '--no-install-recommends', 'chromium'], { env })
  // A fresh machine has no package lists yet, or names versions that are gone.
  await install().catch(() => run('apt-get', ['update'], { env }).then(install))
}
