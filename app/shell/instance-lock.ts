import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'

/** Held until the process ends: the system itself frees the lock then, however the process ended. */
const held: DatabaseSync[] = []

/**
 * Takes the lock that one process at a time may hold on a folder. An open exclusive transaction is a lock of the
 * operating system on every platform, decided in one step and never left behind.
 */
export function takeInstanceLock(folder: string): boolean {
  mkdirSync(folder, { recursive: true })
  const file = join(folder, 'instance.lock')
  const database = new DatabaseSync(file, { open: false, timeout: 200 })
  try {
    database.open()
    // A full disk has no room for a journal, and nothing is ever written.
    database.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE')
    held.push(database)
    return true
  } catch (error) {
    if (database.isOpen) database.close()
    const { errcode, message } = error as Error & { errcode?: number }
    if (errcode === databaseBusy) return false
    throw new Error(`${file}: ${message}`, { cause: error })
  }
}

const databaseBusy = 5
