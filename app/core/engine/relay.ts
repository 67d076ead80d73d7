import { spawn } from 'node:child_process'

/*
 * Runs the program that its arguments name, and ends as that does. It goes on reading what nobody hears any more, so that
 * the program can go on, too.
 */

const [program = '', ...args] = process.argv.slice(2)
const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true })
for (const name of ['stdout', 'stderr'] as const) {
  process[name].on('error', () => {})
  child[name].on('data', chunk => process[name].write(chunk))
}
child.on('error', error => console.error(error.message))
child.on('close', exitCode => {
  // None, or a negative one, for a program that was killed or never started
  process.exitCode = exitCode !== null && exitCode >= 0 ? exitCode : 1
})
