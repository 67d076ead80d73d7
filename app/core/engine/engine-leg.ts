import { type ClientRequest, get, type IncomingHttpHeaders, type IncomingMessage } from 'node:http'
import { messageOf } from '../../shared/message-of.ts'
import { isRecord } from '../../shared/shape.ts'
import { ownTurn } from './own-turn.ts'

interface LegRequest {
  port: number
  pid: number
  leg: string
  query?: Record<string, string>
  /** Covers everything from connecting to the last byte of the body. */
  timeoutMs: number
  /** Of a longer body nothing is kept: the answer is then an empty one. */
  maxLength?: number
}

/** Any reply counts as an answer, whatever its status; `message` says why there was none. */
type LegReply =
  { ok: true; status: number; headers: IncomingHttpHeaders; body: string } | { ok: false; message: string }

/** Many times what the largest account needs. The core stands still while it reads a body, for seconds if it is longer. */
const MAX_LENGTH = 8 * 1024 * 1024
const REDIRECTS = [301, 302, 303, 307, 308]

/** Asks a client's observer for one of its legs. A redirect counts as no answer. */
export async function engineLeg(asked: LegRequest): Promise<LegReply> {
  const reply = await replyTo(asked)
  // Many clients answer at the same moment.
  if (reply.ok) await ownTurn()
  return reply
}

async function replyTo({ port, pid, leg, query, timeoutMs, maxLength = MAX_LENGTH }: LegRequest): Promise<LegReply> {
  const path = `/api/clients/${pid}/${leg}${query ? `?${new URLSearchParams(query)}` : ''}`
  // A connection of its own for each request: one kept open may be closed by the observer just as it is used again.
  const request = get({ host: '127.0.0.1', port, path, agent: false })
  let lateness = ''
  const deadline = setTimeout(() => {
    lateness = `No answer within ${timeoutMs} ms.`
    request.destroy()
  }, timeoutMs)
  try {
    const response = await responseTo(request)
    const { statusCode: status = 0, headers } = response
    if (REDIRECTS.includes(status)) throw new Error(`The observer answered with the redirect ${status}.`)
    return { ok: true, status, headers, body: await textOf(response, maxLength) }
  } catch (error) {
    return { ok: false, message: lateness || messageOf(error) }
  } finally {
    clearTimeout(deadline)
    request.destroy()
  }
}

function responseTo(request: ClientRequest): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    request.once('response', resolve)
    request.on('error', reject)
    // A switch to another protocol, for instance, is neither a response nor an error.
    request.once('close', () => reject(new Error('The observer closed the connection without an answer.')))
  })
}

/**
 * No listener may hold the text or anything made of it: a closed socket stays in memory, with all that its listeners
 * know, until the next full garbage collection.
 */
async function textOf(response: IncomingMessage, maxLength: number): Promise<string> {
  const pieces: Buffer[] = []
  let length = 0
  for await (const piece of response) {
    length += piece.length
    if (length > maxLength) return ''
    pieces.push(piece)
  }
  return Buffer.concat(pieces).toString()
}

/** What a leg says, whatever its status. */
interface JsonReply {
  status: number
  body: unknown
}

/** Asks like `engineLeg`. Throws when there is no answer, and a `SyntaxError` for one that is not JSON. */
export async function engineJson(request: LegRequest): Promise<JsonReply> {
  const reply = await engineLeg(request)
  if (!reply.ok) throw new Error(reply.message)
  return { status: reply.status, body: JSON.parse(reply.body) }
}

export function isSuccess(status: number): boolean {
  return status >= 200 && status < 300
}

/** Why a reply holds no reading, in the engine's own words where it has any; null when it does hold one. */
export function refusalOf({ status, body }: JsonReply): { code: unknown; message: string } | null {
  const { ok, code, message } = isRecord(body) ? body : {}
  if (isSuccess(status) && ok !== false) return null
  return { code, message: typeof message === 'string' ? message.slice(0, 512) : `HTTP ${status}` }
}
