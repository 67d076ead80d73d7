import { get, type IncomingHttpHeaders } from 'node:http'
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

const MAX_LENGTH = 64 * 1024 * 1024
const REDIRECTS = [301, 302, 303, 307, 308]

/** Asks a client's observer for one of its legs. A redirect counts as no answer. */
export function engineLeg(asked: LegRequest): Promise<LegReply> {
  const { port, pid, leg, query, timeoutMs, maxLength = MAX_LENGTH } = asked
  const path = `/api/clients/${pid}/${leg}${query ? `?${new URLSearchParams(query)}` : ''}`
  return new Promise(resolve => {
    const fail = (error: Error) => resolve({ ok: false, message: error.message })
    // A connection of its own for each request: one kept open may be closed by the observer just as it is used again.
    const request = get({ host: '127.0.0.1', port, path, agent: false })
    const deadline = setTimeout(() => request.destroy(new Error(`No answer within ${timeoutMs} ms.`)), timeoutMs)
    // A switch to another protocol, for instance, is neither a response nor an error.
    const failAfterAll = () => fail(new Error('The observer closed the connection without an answer.'))
    request.once('close', failAfterAll)
    request.once('close', () => clearTimeout(deadline))
    request.on('error', fail)
    request.once('response', response => {
      // The last of the body can come after the request's own end.
      request.off('close', failAfterAll)
      response.once('close', failAfterAll)
      const { statusCode: status = 0, headers } = response
      if (REDIRECTS.includes(status)) {
        request.destroy(new Error(`The observer answered with the redirect ${status}.`))
        return
      }
      let body = ''
      response.setEncoding('utf8')
      response.on('data', text => {
        body += text
        if (body.length <= maxLength) return
        resolve({ ok: true, status, headers, body: '' })
        request.destroy()
      })
      response.on('error', fail)
      response.once('end', async () => {
        response.off('close', failAfterAll)
        // Many clients answer at the same moment.
        await ownTurn()
        resolve({ ok: true, status, headers, body })
      })
    })
  })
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
