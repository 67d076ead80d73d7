import { once } from 'node:events'
import { createServer, type Server, type Socket } from 'node:net'

/** How a program was started. */
interface Start {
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
  /** The same for who only waits for it. */
  readonly ended: Promise<unknown>
  readonly #socket: Socket
  readonly #texts: Texts
  #isReading = false

  constructor(start: Start, socket: Socket, texts: Texts) {
    this.start = start
    this.#socket = socket
    this.#texts = texts
    const gone = new AbortController()
    this.gone = gone.signal
    this.ended = new Promise(resolve => socket.once('close', resolve))
    this.ended.then(() => gone.abort())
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

  /** Writes to its standard output without ending the line. */
  write(text: string): void {
    this.#say('write', text)
  }

  /** All that its standard input holds, up to the end. */
  readInput(): Promise<string> {
    this.#openInput()
    return this.#texts.next()
  }

  /** The next line of its standard input with its line end; null when the input has ended. */
  async readLine(): Promise<string | null> {
    this.#openInput()
    // The input of a killed program ends anywhere.
    const line = await this.#texts.nextLine().catch(() => '')
    return line.endsWith('\n') ? line : null
  }

  #openInput(): void {
    if (!this.#isReading) this.#socket.write('read\n')
    this.#isReading = true
  }

  exit(code: number): void {
    this.#socket.end(`exit ${code}\n`)
  }

  /** Ends it the way a crash does: by a signal, amid whatever it does. */
  die(): void {
    this.#socket.write('die\n')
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
    const texts = new Texts(socket)
    readStart(texts).then(
      start => handle(new StandIn(start, socket, texts)),
      () => socket.destroy(),
    )
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return server
}

async function readStart(texts: Texts): Promise<Start> {
  const program = await texts.next()
  const args = await texts.nextList()
  const variables = await texts.nextList()
  return { program, args, variables: Object.fromEntries(variables.map(splitVariable)) }
}

/** What a program sends: texts, each ended by a zero byte. The last is its standard input. */
class Texts {
  #pending = ''
  #isOver = false
  #onNews = () => {}

  /** Listens all the time: a socket closes only when everything that came was taken. */
  constructor(socket: Socket) {
    socket.on('data', chunk => {
      this.#pending += chunk
      this.#onNews()
    })
    socket.on('close', () => {
      this.#isOver = true
      this.#onNews()
    })
  }

  async next(): Promise<string> {
    return (await this.#take(/\0/)).slice(0, -1)
  }

  /** A list is its length, then its entries. */
  async nextList(): Promise<string[]> {
    const list: string[] = []
    for (let left = Number(await this.next()); left > 0; left--) list.push(await this.next())
    return list
  }

  /** With its line end, or with the zero byte where the text ends first. */
  nextLine(): Promise<string> {
    return this.#take(/[\n\0]/)
  }

  async #take(end: RegExp): Promise<string> {
    for (;;) {
      const place = this.#pending.search(end)
      if (place >= 0) {
        const text = this.#pending.slice(0, place + 1)
        this.#pending = this.#pending.slice(place + 1)
        return text
      }
      if (this.#isOver) throw new Error('The program ended before it was heard.')
      await new Promise<void>(resolve => {
        this.#onNews = resolve
      })
    }
  }
}

function splitVariable(variable: string): [string, string] {
  const equals = variable.indexOf('=')
  return [variable.slice(0, equals), variable.slice(equals + 1)]
}
