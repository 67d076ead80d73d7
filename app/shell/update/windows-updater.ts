import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isNewer, type Release } from './release.ts'

/** Asks nothing, and starts the system again when it is done. */
const INSTALLER_SWITCHES = ['/S', '--restart']

interface ReleaseFeed {
  latestRelease(): Promise<Release>
  open(file: string): Promise<AsyncIterable<Buffer>>
}

/** Finds, downloads and starts the installers of newer releases. */
export class WindowsUpdater {
  readonly #feed: ReleaseFeed
  readonly #version: string

  constructor(feed: ReleaseFeed, version: string) {
    this.#feed = feed
    this.#version = version
  }

  /** Null when the installed version is the latest. */
  async newerRelease(): Promise<Release | null> {
    const release = await this.#feed.latestRelease()
    return isNewer(release.version, this.#version) ? release : null
  }

  /** Answers the path of the installer, which is exactly the one that the signed manifest names. */
  async download(release: Release, onProgress: (percent: number) => void): Promise<string> {
    // Always the same folder, so that no more than one installer is ever left behind.
    const folder = join(tmpdir(), 'corvane-update')
    const installer = join(folder, release.installer)
    await rm(folder, { recursive: true, force: true })
    await mkdir(folder, { mode: 0o700 })
    try {
      const body = await this.#feed.open(release.installer)
      await writeFile(installer, verified(body, release, onProgress), { mode: 0o700 })
      return installer
    } catch (error) {
      await rm(folder, { recursive: true, force: true })
      throw error
    }
  }

  /** Settles when the installer runs; it outlives this process. */
  async startInstaller(installer: string): Promise<void> {
    const child = spawn(installer, INSTALLER_SWITCHES, { detached: true, stdio: 'ignore' })
    await once(child, 'spawn')
    child.unref()
  }
}

/** Passes the bytes on, and fails at their end at the latest when they are not the release's. */
async function* verified(
  body: AsyncIterable<Buffer>,
  { size, sha512 }: Release,
  onProgress: (percent: number) => void,
) {
  const hash = createHash('sha512')
  let received = 0
  for await (const chunk of body) {
    received += chunk.length
    if (received > size) throw new Error('The installer is longer than its manifest says.')
    hash.update(chunk)
    onProgress((100 * received) / size)
    yield chunk
  }
  if (hash.digest('hex') !== sha512) throw new Error('The installer is not the one that its manifest names.')
}
