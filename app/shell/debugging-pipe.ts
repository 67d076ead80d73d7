import { EventEmitter } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

/** Sends one command and resolves to its result. */
export type Send = <M extends keyof Commands>(
  method: M,
  params?: Commands[M]['paramsType'][0],
) => Promise<Commands[M]['returnType']>

interface PendingCommand {
  method: string
  resolve(result: never): void
  reject(error: Error): void
}

/** The browser's debugging protocol over a pair of pipes: JSON messages, each ended by a zero byte. */
export class DebuggingPipe {
  readonly #output: Writable
  readonly #events = new EventEmitter()
  readonly #pending = new Map<number, PendingCommand>()
  #lastId = 0
  #ended = false

  constructor(input: Readable, output: Writable) {
    this.#output = output
    readMessages(input, text => this.#receive(JSON.parse(text)))
    input.once('close', () => this.#end())
    // A broken pipe says no more than the end of the input does.
    input.on('error', () => {})
    output.on('error', () => {})
  }

  /** To the browser itself. */
  readonly send: Send = (method, params) => this.#command(method, params)

  /** To one page. */
  session(sessionId: string): Send {
    return (method, params) => this.#command(method, params, sessionId)
  }

  on<E extends keyof Events>(event: E, listener: (params: Events[E][0]) => void): void {
    this.#events.on(event, listener)
  }

  #command(method: string, params: unknown = {}, sessionId?: string): Promise<never> {
    return new Promise((resolve, reject) => {
      if (this.#ended) throw new Error(browserEnded)
      const id = ++this.#lastId
      this.#pending.set(id, { method, resolve, reject })
      this.#output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  }

  #receive(message: { id?: number; result?: unknown; error?: { message: string }; method?: string; params?: unknown }) {
    if (message.id === undefined) {
      this.#events.emit(message.method as string, message.params)
      return
    }
    const command = this.#pending.get(message.id)
    this.#pending.delete(message.id)
    if (message.error) command?.reject(new Error(`${command.method}: ${message.error.message}`))
    else command?.resolve(message.result as never)
  }

  #end() {
    this.#ended = true
    for (const command of this.#pending.values()) command.reject(new Error(browserEnded))
    this.#pending.clear()
  }
}

const browserEnded = 'The browser has ended.'

/** Keeps the chunks of a message apart until its end is there, so that a large one is joined only once. */
function readMessages(input: Readable, receive: (text: string) => void): void {
  let parts: Buffer[] = []
  input.on('data', (chunk: Buffer) => {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      parts.push(chunk.subarray(start, end))
      const message = Buffer.concat(parts).toString()
      parts = []
      start = end + 1
      receive(message)
    }
    if (start < chunk.length) parts.push(chunk.subarray(start))
  })
}
