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

/** Its texts are cut: they are there to be shown. */
interface CommandFailure {
  ok: false
  stdout: string
  stderr: string
  /** The system's own description of the failure. */
  message: string
  isTimeout: boolean
}

const MAX_BYTES = 4 * 1024 * 1024
const MAX_SHOWN_LENGTH = 512

/** Runs a program to its end and collects what it says. Past a limit it is killed, which is a failure like any other. */
export function runCommand(file: string, args: string[], options: CommandOptions): Promise<CommandResult> {
  const { timeoutMs, maxBytes = MAX_BYTES, input = '', folder } = options
  const limits = { timeout: timeoutMs, maxBuffer: maxBytes, killSignal: 'SIGKILL' } as const
  return new Promise<CommandResult>(resolve => {
    const child = own(
      execFile(file, args, { ...limits, cwd: folder, windowsHide: true }, (error, stdout, stderr) => {
        if (!error) resolve({ ok: true, stdout })
        else if (!error.killed) resolve(failure(error.message, { stdout, stderr }))
        else resolve({ ...failure(`No answer within ${timeoutMs} ms.`, { stdout, stderr }), isTimeout: true })
      }),
    )
    // A program that ends without reading its input is judged by its exit code alone.
    child.stdin?.on('error', () => {})
    child.stdin?.end(input)
  }).catch(error => failure(error.message))
}

function failure(message: string, { stdout = '', stderr = '' } = {}): CommandFailure {
  const shown = (text: string) => text.trim().slice(0, MAX_SHOWN_LENGTH)
  return { ok: false, stdout: shown(stdout), stderr: shown(stderr), message: shown(message), isTimeout: false }
}

/** Runs one of the engine program's commands, in the engine's own folder. */
export function engineCommand(exe: string, args: string[], options: CommandOptions): Promise<CommandResult> {
  return runCommand(exe, args, { folder: dirname(exe), ...options })
}

/** The program's own words about its failure, else the system's. What it said before its time was over explains nothing. */
export function complaintOf({ isTimeout, stderr, stdout, message }: CommandFailure): string {
  return isTimeout ? message : stderr || stdout || message
}
