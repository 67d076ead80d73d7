import assert from 'node:assert/strict'
import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { after, test } from 'node:test'
import { engineLeg } from './engine-leg.ts'

const asked: (string | undefined)[] = []
let sentWithoutEnd = 0
const answers: Record<string, (response: ServerResponse) => void> = {
  state: response => response.end('{"text":"Ünïcode"}'),
  refused: response => response.writeHead(404).end('{"ok":false}'),
  unchanged: response => response.writeHead(304).end(),
  redirect: response => response.writeHead(302, { location: '/api/clients/7/state' }).end(),
  broken: response => {
    response.writeHead(200, { 'content-length': 100 }).write('half')
    setImmediate(() => response.destroy())
  },
  switched: response =>
    response.socket?.end('HTTP/1.1 101 Switching Protocols\r\nUpgrade: x\r\nConnection: Upgrade\r\n\r\n'),
  closed: response => response.socket?.end(),
  stalled: response => response.writeHead(200).write('half'),
  silent: () => {},
  endless: response => {
    sentWithoutEnd = 0
    const more = () => {
      sentWithoutEnd += 40_000
      response.write('more'.repeat(10_000), error => error ?? more())
    }
    more()
  },
}
const server = createServer(({ url }, response) => {
  asked.push(url)
  answers[url?.split(/[/?]/)[4] ?? '']?.(response)
}).listen(0, '127.0.0.1')
await once(server, 'listening')
const { port } = server.address() as AddressInfo
after(() => {
  server.close()
  server.closeAllConnections()
})

const ask = (leg: string, limits: Partial<Parameters<typeof engineLeg>[0]> = {}) =>
  engineLeg({ port, pid: 7, leg, timeoutMs: 30_000, ...limits })

test('any status with a whole body is an answer', async () => {
  const reply = await ask('state', { query: { ids: '1,2' } })
  assert.ok(reply.ok)
  assert.deepEqual([reply.status, reply.body], [200, '{"text":"Ünïcode"}'])
  assert.equal(asked.at(-1), '/api/clients/7/state?ids=1%2C2')
  for (const [leg, status] of Object.entries({ refused: 404, unchanged: 304 })) {
    const other = await ask(leg)
    assert.ok(other.ok && other.status === status)
  }
})

test('a body without end is given up, at 8 MB unless less is asked for', async () => {
  for (const maxLength of [200_000, undefined]) {
    const reply = await ask('endless', { maxLength })
    assert.ok(reply.ok)
    assert.deepEqual([reply.status, reply.body], [200, ''])
    // Some more is on its way.
    assert.ok(sentWithoutEnd < (maxLength ?? 8_400_000) + 16_000_000)
  }
})

const failures: [leg: string, message: RegExp, timeoutMs?: number][] = [
  ['redirect', /redirect 302/],
  ['broken', /aborted/],
  ['switched', /without an answer/],
  ['closed', /hang up/],
  ['stalled', /No answer within 100 ms/, 100],
  ['silent', /No answer within 100 ms/, 100],
]
for (const [leg, message, timeoutMs = 30_000] of failures) {
  test(`a ${leg} reply is none`, async () => {
    const reply = await ask(leg, { timeoutMs })
    assert.ok(!reply.ok)
    assert.match(reply.message, message)
  })
}
