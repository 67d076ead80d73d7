import childProcess, { type ChildProcess, type SpawnOptions } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { connect } from 'node:net'
import { basename, dirname, join } from 'node:path'
import { createInterface } from 'node:readline'
import { PassThrough } from 'node:stream'

/** No system gives out such a number: whoever kills it kills nobody. */
let lastPid = 2 ** 30

/**
 * From now on, whatever this process starts of a simulated game is no process of its own, but speaks with the game from
 * here. For tests that need a thousand of them; what a process is like is proved elsewhere.
 */
export function keepProgramsInside(): void {
  const { spawn } = childProcess
  const spawnOrPlay = (file: string, args: string[], options: SpawnOptions) => {
    return existsSync(portFileOf(file)) ? playProgram(file, args, options) : spawn(file, args, options)
  }
  Object.assign(childProcess, { spawn: spawnOrPlay })
  syncBuiltinESMExports()
}

function portFileOf(program: string): string {
  return join(dirname(program), 'port')
}

/** The same as `stand-in.sh`. */
function playProgram(file: string, args: string[], { env = {}, stdio }: SpawnOptions): ChildProcess {
  const socket = connect(Number(readFileSync(portFileOf(file), 'utf8')), '127.0.0.1')
  const input = stdio?.[0] === 'pipe' ? new PassThrough() : null
  const [output, errors] = [new PassThrough(), new PassThrough()]
  let isOver = false
  const end = (code: number | null) => {
    if (isOver) return
    isOver = true
    socket.destroy()
    for (const stream of [output, errors]) stream.end()
    for (const event of ['exit', 'close']) setImmediate(() => child.emit(event, code, code === null ? 'SIGKILL' : null))
  }
  const child = Object.assign(new EventEmitter(), {
    pid: ++lastPid,
    stdin: input,
    stdout: output,
    stderr: errors,
    kill: () => end(null),
  })

  const variables = Object.entries(env).filter(([name]) => name.startsWith('CORVA_'))
  const start = [basename(file), args.length, ...args, variables.length, ...variables.map(entry => entry.join('='))]
  socket.write(start.map(text => `${text}\0`).join(''))
  socket.on('error', () => {})
  let isDocument = false
  const lines = createInterface({ input: socket })
  lines.on('line', line => {
    const [verb = '', text = ''] = /^(\S*) ?(.*)$/s.exec(line)?.slice(1) ?? []
    if (isDocument) output.write(line)
    else if (verb === 'print') output.write(`${text}\n`)
    else if (verb === 'complain') errors.write(`${text}\n`)
    else if (verb === 'write') output.write(text)
    else if (verb === 'document') isDocument = true
    else if (verb === 'die') end(null)
    else if (verb === 'exit') end(Number(text))
    else if (verb === 'read') {
      input?.pipe(socket, { end: false }).on('unpipe', () => socket.write('\0'))
      if (!input) socket.write('\0')
    }
  })
  lines.on('close', () => end(isDocument ? 0 : 1))
  return child as unknown as ChildProcess
}
