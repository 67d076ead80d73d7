import type { ChildProcess } from 'node:child_process'

const owned = new Set<ChildProcess>()

/** Keeps hold of a child process until it has ended, so that none plays on when the core is gone. */
export function own<Child extends ChildProcess>(child: Child): Child {
  // A child that never started, or that could not be killed, reports an error; whoever waits for it hears of its end.
  child.on('error', () => {})
  if (child.pid !== undefined) {
    owned.add(child)
    child.once('exit', () => owned.delete(child))
  }
  return child
}

/** Kills every child process that still runs, at once and without waiting; for the moment when the core ends. */
export function killAll(): void {
  for (const child of owned) child.kill('SIGKILL')
}
