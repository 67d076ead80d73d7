import { type ChildProcess, spawn } from 'node:child_process'
import type { Socket } from 'node:net'

const owned = new Set<ChildProcess>()
let watchdog: Socket | null = null

/** Keeps hold of a child process until it has ended, so that none plays on when the core is gone. */
export function own<Child extends ChildProcess>(child: Child): Child {
  // A child that never started, or that could not be killed, reports an error; whoever waits for it hears of its end.
  child.on('error', () => {})
  if (child.pid !== undefined) {
    owned.add(child)
    tellWatchdog()
    child.once('exit', () => {
      owned.delete(child)
      tellWatchdog()
    })
  }
  return child
}

/** Kills every child process that still runs, at once and without waiting; for the moment when the core ends. */
export function killAll(): void {
  for (const child of owned) child.kill('SIGKILL')
}

/** A core that is killed itself can end nothing: Windows does it then, and elsewhere a watchdog that knows the children. */
function tellWatchdog(): void {
  if (process.platform === 'win32') return
  watchdog ??= startWatchdog()
  watchdog?.write(`${[...owned].map(({ pid }) => pid).join(' ')}\n`)
}

/** A small shell that hears of the core's end, whatever its kind, by the end of its input. */
function startWatchdog(): Socket | null {
  const script = 'while read -r pids; do children=$pids; done; kill -9 $children'
  const shell = spawn('/bin/sh', ['-c', script], { stdio: ['pipe', 'ignore', 'ignore'], detached: true })
  const input = shell.stdin as Socket | null
  for (const part of [shell, input]) part?.on('error', () => {}).unref()
  return input
}
