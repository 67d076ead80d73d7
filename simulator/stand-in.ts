import { once } from 'node:events'
import { createServer, type Server, type Socket } from 'node:net'

/** How a program was started. */
export interface Start {
  program: string
  args: string[]
  /** Those of its environment variables that are meant for the engine. */
  variables: Record<string, string>
}

/** One started program, seen from the game: it lives as long as its connection. */
export class StandIn {
  readonly start: Start
  /** Aborted when the program is gone, whoever ended it. */
  readonly gone: AbortSignal
  readonly #socket: Socket
  readonly #texts: AsyncIterator<string>

  constructor(start: Start, socket: Socket, texts: AsyncIterator<string>) {
    this.start = start
    this.#socket = socket
    this.#texts = texts
    const gone = new AbortController()
    this.gone = gone.signal
    socket.once('close', () => gone.abort())
  }

  /** Writes lines to its standard output. */
  print(text: string): void {
    this.#say('print', text)
  }

  /** Writes lines to its standard error. */
  complain(text: string): void {
    this.#say('complain', text)
  }

  #say(verb: string, text: string): void {
    for (const line of text.split('\n')) this.#socket.write(`${verb} ${line}\n`)
  }

  /** All that its standard input holds, up to the end. */
  readInput(): Promise<string> {
    this.#socket.write('read\n')
    return next(this.#texts)
  }

  exit(code: number): void {
    this.#socket.end(`exit ${code}\n`)
  }

  /** Ends it with code 1 and the reason on its standard error. */
  fail(reason: string): void {
    this.complain(reason)
    this.exit(1)
  }

  /** Writes one large text to its standard output and ends it with code 0. */
  exitWith(document: string): void {
    this.#socket.end(`document\n${document}`)
  }
}

/** Listens for started programs on a free port. */
export async function serveStandIns(handle: (standIn: StandIn) => void): Promise<Server> {
  const server = createServer(socket => {
    // A killed program resets its connection; the close that follows says all there is to know.
    socket.on('error', () => {})
    socket.setEncoding('utf8')
    const texts = readTexts(socket)
    readStart(texts).then(
      start => handle(new StandIn(start, socket, texts)),
      () => socket.destroy(),
    )
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return server
}

async function readStart(texts: AsyncIterator<string>): Promise<Start> {
  const program = await next(texts)
  const args = await nextList(texts)
  const variables = await nextList(texts)
  return { program, args, variables: Object.fromEntries(variables.map(splitVariable)) }
}

/** A list is its length, then its entries. */
async function nextList(texts: AsyncIterator<string>): Promise<string[]> {
  const list: string[] = []
  for (let left = Number(await next(texts)); left > 0; left--) list.push(await next(texts))
  return list
}

async function next(texts: AsyncIterator<string>): Promise<string> {
  const { value, done } = await texts.next()
  if (done) throw new Error('The program ended before it was heard.')
  return value
}

/** What a program sends: texts, each ended by a zero byte. */
async function* readTexts(socket: Socket): AsyncGenerator<string, undefined> {
  let pending = ''
  for await (const chunk of socket) {
    const texts = (pending + chunk).split('\0')
    pending = texts.pop() as string
    yield* texts
  }
}

function splitVariable(variable: string): [string, string] {
  const equals = variable.indexOf('=')
  return [variable.slice(0, equals), variable.slice(equals + 1)]
}
