import { readFileSync } from 'node:fs'
import { findBrowser } from '../app/shell/browser-location.ts'
import { onceAmongAll, run } from './work.mjs'

/** Makes sure that there is a browser to show the window; where it cannot be installed, the failure says what to do. */
export async function needBrowser(): Promise<void> {
  if (!hasBrowser() && isRootOnDebian()) await onceAmongAll('browser', hasBrowser, installChromium)
  findBrowser()
}

function hasBrowser(): boolean {
  try {
    return Boolean(findBrowser())
  } catch {
    return false
  }
}

function isRootOnDebian(): boolean {
  return process.getuid?.() === 0 && /^ID=debian$/m.test(readFileSync('/etc/os-release', 'utf8'))
}

async function installChromium(): Promise<void> {
  console.error('Installing Chromium.')
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const install = () => run('apt-get', ['install', '--yes', '--no-install-recommends', 'chromium'], { env })
  // A fresh machine has no package lists yet, or lists that name versions which are gone.
  await install().catch(() => run('apt-get', ['update'], { env }).then(install))
}
