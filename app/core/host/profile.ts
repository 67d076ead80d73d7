import { chmodSync, lstatSync, mkdirSync, readdirSync, rmdirSync, type Stats } from 'node:fs'
import { join } from 'node:path'
import { messageOf } from '../../shared/message-of.ts'
import { moveDurably } from '../files/durable-file.ts'

/** Makes the profile folder ready and answers it. Nobody but the operator may look into it. */
export function prepareDesktopProfile(appData: string): string {
  const profile = findProfile(appData)
  try {
    chmodSync(profile, 0o700)
  } catch (error) {
    // Some disks know no such rights.
    console.error(`Others may be able to read ${profile}:`, messageOf(error))
  }
  return profile
}

/** The folder of the first versions is moved into place once; two profiles that both hold something are never merged. */
function findProfile(appData: string): string {
  const profile = join(appData, 'Corvane')
  const legacy = join(appData, 'corvaferrow-ui')
  const legacyEntry = entryAt(legacy)
  if (!legacyEntry) {
    mkdirSync(profile, { recursive: true })
    return profile
  }
  if (!legacyEntry.isDirectory()) throw new Error(`The old profile path is not a directory: ${legacy}`)
  const entry = entryAt(profile)
  if (entry && !entry.isDirectory())
    throw new Error(`The profile path already exists and is not a directory: ${profile}`)
  if (entry && (readdirSync(profile).length > 0 || !removeEmpty(profile))) return profile
  try {
    moveDurably(legacy, profile)
  } catch (error) {
    const movedByAnotherLaunch = !entryAt(legacy) && entryAt(profile)?.isDirectory()
    if (!movedByAnotherLaunch) throw error
  }
  return profile
}

function entryAt(path: string): Stats | undefined {
  return lstatSync(path, { throwIfNoEntry: false })
}

/** False when the folder filled up in the meantime. */
function removeEmpty(folder: string): boolean {
  try {
    rmdirSync(folder)
    return true
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code === 'ENOTEMPTY' || code === 'EEXIST') return false
    if (code === 'ENOENT' || code === 'EPERM') return true
    throw error
  }
}
