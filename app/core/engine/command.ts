import { execFile } from 'node:child_process'
import { dirname } from 'node:path'
import { own } from './owned-children.ts'

interface CommandOptions {
  timeoutMs: number
  /** Most that each output stream may hold. */
  maxBytes?: number
  /** One document for its standard input, which is closed after it. */
  input?: string
  folder?: string
}

export type CommandResult = { ok: true; stdout: string } | CommandFailure

interface CommandFailure {
  ok: false
  stdout: string
  stderr: string
  /** The system's own description of the failure. */
  message: string
}

const MAX_BYTES = 4 * 1024 * 1024

/** Runs a program to its end and collects what it says. Past a limit it is killed, which is a failure like any other. */
export function runCommand(file: string, args: string[], options: CommandOptions): Promise<CommandResult> {
  const { timeoutMs, maxBytes = MAX_BYTES, input = '', folder } = options
  const limits = { timeout: timeoutMs, maxBuffer: maxBytes, killSignal: 'SIGKILL' } as const
  return new Promise<CommandResult>(resolve => {
    const child = own(
      execFile(file, args, { ...limits, cwd: folder, windowsHide: true }, (error, stdout, stderr) => {
        resolve(error ? { ok: false, stdout, stderr, message: error.message } : { ok: true, stdout })
      }),
    )
    // A program that ends without reading its input is judged by its exit code alone.
    child.stdin?.on('error', () => {})
    child.stdin?.end(input)
  }).catch(error => ({ ok: false, stdout: '', stderr: '', message: error.message }))
}

/** Runs one of the engine program's commands, in the engine's own folder. */
export function engineCommand(exe: string, args: string[], options: CommandOptions): Promise<CommandResult> {
  return runCommand(exe, args, { folder: dirname(exe), ...options })
}

/** The program's own words about its failure, else the system's. */
export function complaintOf({ stderr, stdout, message }: CommandFailure): string {
  return stderr.trim() || stdout.trim() || message.trim()
}
