/**
 * Loaded before a Node process, gives it a time of its own: its date and its timers go by a clock that one process
 * keeps, and that stands in a file for all of them.
 */
import files, { openSync, readSync, writeSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { createServer, type Socket } from 'node:net'
import timers from 'node:timers'
import waits from 'node:timers/promises'

const BEAT_MS = 10

const real = { setInterval: timers.setInterval, wait: waits.setTimeout, now: performance.now.bind(performance) }
const file = openSync(process.env.DAY_CLOCK as string, 'r+')
/** The date, and for how long the clock has run: while the machine sleeps, only the date goes on. */
const hands = new Float64Array(2)
let isKeeper = false

/**
 * Lets the clock run from a date on, at most so many times as fast as real time: whenever this process or another one
 * that goes by it can't keep up, time waits for it. The answer tells how fast it was so far.
 */
export function keepClock(date: number, speed: number): () => number {
  const startedAt = real.now()
  const step = BEAT_MS * speed
  const beat = followBeats()
  isKeeper = true
  moveHands(date, 0)
  real.setInterval(() => beat() && moveHands(step, step), BEAT_MS).unref()
  return () => runningTime() / (real.now() - startedAt)
}

/** Sends a beat to every other process; false while one of them has yet to answer the last. */
function followBeats(): () => boolean {
  const others = new Set<Socket>()
  const behind = new Set<Socket>()
  const server = createServer(other => {
    others.add(other)
    other.on('data', () => behind.delete(other))
    // A killed process resets its connection.
    other.on('error', () => {})
    other.on('close', () => {
      others.delete(other)
      behind.delete(other)
    })
    other.unref()
  })
  server.listen(`${process.env.DAY_CLOCK}.beats`).unref()
  return () => {
    if (behind.size > 0) return false
    for (const other of others) {
      behind.add(other)
      other.write('.')
    }
    return true
  }
}

/** The machine was asleep for so long. */
export function sleepMachine(ms: number): void {
  moveHands(ms, 0)
}

function moveHands(date: number, running: number): void {
  hands[0] = (hands[0] as number) + date
  hands[1] = (hands[1] as number) + running
  writeSync(file, hands, 0, hands.byteLength, 0)
}

function date(): number {
  return readHands()[0] as number
}

function runningTime(): number {
  return readHands()[1] as number
}

function readHands(): Float64Array {
  if (!isKeeper) readSync(file, hands, 0, hands.byteLength, 0)
  return hands
}

globalThis.Date = new Proxy(Date, {
  construct: (target, parts) => Reflect.construct(target, parts.length > 0 ? parts : [date()]),
})
Date.now = date
performance.now = runningTime

/** Looks at the clock with every beat until the delay is over. */
function setTimeout(run: (...args: unknown[]) => void, delay = 0, ...args: unknown[]): NodeJS.Timeout {
  const due = runningTime() + delay
  const timer = real.setInterval(() => {
    if (runningTime() < due) return
    clearInterval(timer)
    run(...args)
  }, BEAT_MS)
  return timer
}

function setInterval(run: (...args: unknown[]) => void, delay = 0, ...args: unknown[]): NodeJS.Timeout {
  let due = runningTime() + delay
  return real.setInterval(() => {
    if (runningTime() < due) return
    due = runningTime() + delay
    run(...args)
  }, BEAT_MS)
}

Object.assign(timers, { setTimeout, setInterval })
Object.assign(globalThis, { setTimeout, setInterval })
waits.setTimeout = async (delay = 0, value, options) => {
  const due = runningTime() + delay
  while (runningTime() < due) await real.wait(BEAT_MS, undefined, options)
  return value as never
}
// The disk is as slow as ever, so nobody waits for it.
files.fsyncSync = () => {}
syncBuiltinESMExports()
