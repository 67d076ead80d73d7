import { get, type IncomingHttpHeaders } from 'node:http'

interface LegRequest {
  port: number
  pid: number
  leg: string
  query?: Record<string, string>
  /** Covers everything from connecting to the last byte of the body. */
  timeoutMs: number
}

/** Any reply counts as an answer, whatever its status; `message` says why there was none. */
type LegReply =
  { ok: true; status: number; headers: IncomingHttpHeaders; body: string } | { ok: false; message: string }

/** Asks a client's observer for one of its legs. A redirect counts as no answer. */
export function engineLeg({ port, pid, leg, query, timeoutMs }: LegRequest): Promise<LegReply> {
  const path = `/api/clients/${pid}/${leg}${query ? `?${new URLSearchParams(query)}` : ''}`
  return new Promise(resolve => {
    const fail = (error: Error) => resolve({ ok: false, message: error.message })
    // A connection of its own for each request: one kept open may be closed by the observer just as it is used again.
    const request = get({ host: '127.0.0.1', port, path, agent: false })
    const deadline = setTimeout(() => request.destroy(new Error(`No answer within ${timeoutMs} ms.`)), timeoutMs)
    request.once('close', () => clearTimeout(deadline))
    request.on('error', fail)
    request.once('response', response => {
      const { statusCode: status = 0, headers } = response
      if (status >= 300 && status < 400) {
        request.destroy(new Error(`The observer answered with the redirect ${status}.`))
        return
      }
      const chunks: Buffer[] = []
      response.on('data', chunk => chunks.push(chunk))
      response.on('error', fail)
      response.once('end', () => resolve({ ok: true, status, headers, body: Buffer.concat(chunks).toString() }))
    })
  })
}
