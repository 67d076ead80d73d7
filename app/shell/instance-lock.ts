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
  const database = new DatabaseSync(join(folder, 'instance.lock'), { timeout: 200 })
  try {
    database.exec('BEGIN EXCLUSIVE')
    held.push(database)
    return true
  } catch (error) {
    database.close()
    if ((error as { errcode?: number }).errcode === databaseBusy) return false
    throw error
  }
}

const databaseBusy = 5
