import { ChildProcess } from 'node:child_process'
import { performance } from 'node:perf_hooks'

/**
 * Watches the event loop of this process. The answer tells the longest time in ms, since it was last asked, in which
 * nothing else got a turn. Two things don't count, because they are the machine's: time in which the loop had nothing to
 * do, for a busy machine wakes it late; and the start of a process, for which Linux copies the tables of all the memory.
 */
export function watchEventLoop(): () => number {
  let longest = 0
  let last = performance.eventLoopUtilization()
  let starting = 0
  const { spawn } = childProcess
  childProcess.spawn = function (...options) {
    const begun = performance.now()
    const answer = spawn.apply(this, options)
    starting += performance.now() - begun
    return answer
  }
  const look = () => {
    const now = performance.eventLoopUtilization()
    longest = Math.max(longest, performance.eventLoopUtilization(now, last).active - starting)
    last = now
    starting = 0
  }
  setInterval(look, 1).unref()
  return () => {
    look()
    const answer = longest
    longest = 0
    return answer
  }
}

/** What every way of starting a process comes to. */
const childProcess = ChildProcess.prototype as unknown as { spawn(...options: unknown[]): unknown }
