import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import type { Game } from './game/game.ts'
import { type LegFailure, legs } from './legs.ts'
import type { GameLog } from './log.ts'
import type { Departure } from './scenario.ts'

/** The loopback server that an engine observer opens for its one client. */
export async function openObserver(pid: number, game: Game, log: GameLog): Promise<Server> {
  const server = createServer((request, response) => {
    serve(request, response, pid, game, log).catch(error => {
      log.write('fault', { reason: String(error.stack) })
      response.destroy()
    })
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return server
}

async function serve(request: IncomingMessage, response: ServerResponse, pid: number, game: Game, log: GameLog) {
  const url = new URL(request.url ?? '/', 'http://127.0.0.1')
  const leg = url.pathname.split('/').at(-1) as string
  log.write('request', { pid, leg, query: url.search })
  const departure = game.departure(leg, pid)
  await delay(departure, response)
  if (response.closed) return
  const { status, body } = request.method === 'GET' ? answer(url, pid, game) : unknownLeg
  send(response, status, body, departure)
}

export function portOf(server: Pick<Server, 'address'>): number {
  return (server.address() as AddressInfo).port
}

/** Ends early when the asking side has hung up. */
async function delay({ afterMs = 0, never }: Departure, response: ServerResponse): Promise<void> {
  if (never) await once(response, 'close')
  else if (afterMs > 0) await Promise.race([wait(afterMs), once(response, 'close')])
}

interface Answer {
  status: number
  body: unknown
}

function answer(url: URL, pid: number, game: Game): Answer {
  const [, askedPid, leg] = /^\/api\/clients\/(\d+)\/([a-z-]+)$/.exec(url.pathname) ?? []
  const read = legs[leg as string]
  if (!read) return unknownLeg
  if (askedPid !== String(pid)) return failure(403, 'NOT_OWNED', `This observer serves PID ${pid}.`)
  const client = game.client(pid)
  if (!client) return failure(404, 'CLIENT_GONE', `The game client with PID ${pid} is gone.`)
  try {
    return { status: 200, body: read(client, url.searchParams, game.now(), game.clock()) }
  } catch (error) {
    const { status = 500, code = 'INTERNAL', message } = error as Partial<LegFailure>
    return failure(status, code, String(message))
  }
}

const unknownLeg = failure(404, 'UNKNOWN_LEG', 'This observer has no such leg.')

function failure(status: number, code: string, message: string): Answer {
  return { status, body: { ok: false, code, message } }
}

function send(response: ServerResponse, status: number, body: unknown, departure: Departure): void {
  const departed = departure.set ? setPaths(structuredClone(body), departure.set) : body
  const isReplaced = departure.body !== undefined
  const chosen = isReplaced ? departure.body : departed
  const bytes = Buffer.from(typeof chosen === 'string' ? chosen : JSON.stringify(chosen))
  response.writeHead(departure.status ?? (isReplaced ? 200 : status), {
    'Content-Type': 'application/json; charset=utf-8',
    'Content-Length': bytes.length,
  })
  if (!departure.breaks) response.end(bytes)
  else response.write(bytes.subarray(0, bytes.length / 2), () => response.destroy())
}

/** Sets values by paths such as `state.Account.Level` or `state.Views.0.State`. */
function setPaths(body: unknown, values: Record<string, unknown>): unknown {
  for (const [path, value] of Object.entries(values)) {
    const names = path.split('.')
    const last = names.pop() as string
    // biome-ignore lint/suspicious/noExplicitAny: any member of any body may be named.
    const parent = names.reduce((part: any, name) => part[name], body)
    parent[last] = value
  }
  return body
}
