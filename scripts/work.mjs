import { spawn } from 'node:child_process'
import { readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'

/**
 * Does a piece of work unless it is done. When several processes need it at once, one does it and the others wait.
 * @param {string} name
 * @param {() => boolean} isDone
 * @param {() => Promise<unknown>} work
 */
export async function onceAmongAll(name, isDone, work) {
  const lock = `.${name}.tmp`
  while (!isDone()) {
    if (!takeLock(lock)) {
      await wait(200)
      continue
    }
    try {
      if (!isDone()) await work()
      return
    } finally {
      rmSync(lock)
    }
  }
}

/** @param {string} lock */
function takeLock(lock) {
  try {
    writeFileSync(lock, String(process.pid), { flag: 'wx' })
    return true
  } catch (error) {
    if (/** @type {NodeJS.ErrnoException} */ (error).code !== 'EEXIST') throw error
    if (isAbandoned(lock)) rmSync(lock, { force: true })
    return false
  }
}

/**
 * Its process is gone; or it is so old that another process may have got the same number since.
 * @param {string} lock
 */
function isAbandoned(lock) {
  try {
    process.kill(Number(readFileSync(lock, 'utf8')), 0)
    return Date.now() - statSync(lock).mtimeMs > 15 * 60_000
  } catch (error) {
    return /** @type {NodeJS.ErrnoException} */ (error).code === 'ESRCH'
  }
}

/**
 * Runs a program to its end. Only a failure shows what it said, in the error's message.
 * @param {string} command
 * @param {string[]} args
 * @param {import('node:child_process').SpawnOptions} [options]
 * @returns {Promise<void>}
 */
export function run(command, args, options) {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { ...options, stdio: ['ignore', 'pipe', 'pipe'] })
    let output = ''
    const keep = (/** @type {Buffer} */ chunk) => {
      output += chunk
    }
    child.stdout.on('data', keep)
    child.stderr.on('data', keep)
    child.on('error', reject)
    child.on('close', code =>
      code === 0 ? resolve() : reject(new Error(output || `${command} ended with code ${code}.`)),
    )
  })
}

/** Ends the process with the failure's own words and no stack. @param {Error} failure @returns {never} */
export function stop(failure) {
  console.error(failure.message)
  process.exit(1)
}
