import assert from 'node:assert/strict'
import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { after, test } from 'node:test'
import { engineLeg } from './engine-leg.ts'

const asked: (string | undefined)[] = []
const answers: Record<string, (response: ServerResponse) => void> = {
  state: response => response.end('{"text":"Ünïcode"}'),
  refused: response => response.writeHead(404).end('{"ok":false}'),
  unchanged: response => response.writeHead(304).end(),
  redirect: response => response.writeHead(302, { location: '/api/clients/7/state' }).end(),
  broken: response => {
    response.writeHead(200, { 'content-length': 100 }).write('half')
    setImmediate(() => response.destroy())
  },
  stalled: response => response.writeHead(200).write('half'),
  silent: () => {},
  endless: response => {
    const more = () => response.write('more'.repeat(10_000), error => error ?? more())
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

const ask = (leg: string, query?: Record<string, string>, maxBytes?: number) =>
  engineLeg({ port, pid: 7, leg, query, timeoutMs: 100, maxBytes })

test('any status with a whole body is an answer', async () => {
  const reply = await ask('state', { ids: '1,2' })
  assert.ok(reply.ok)
  assert.deepEqual([reply.status, reply.body], [200, '{"text":"Ünïcode"}'])
  assert.equal(asked.at(-1), '/api/clients/7/state?ids=1%2C2')
  for (const [leg, status] of Object.entries({ refused: 404, unchanged: 304 })) {
    const other = await ask(leg)
    assert.ok(other.ok && other.status === status)
  }
})

test('of a body without end only the first part is read', async () => {
  const reply = await ask('endless', {}, 200_000)
  assert.ok(reply.ok && reply.body.length > 200_000 && reply.body.length < 2_000_000)
})

for (const [leg, message] of Object.entries({
  redirect: /redirect 302/,
  broken: /aborted/,
  stalled: /No answer within 100 ms/,
  silent: /No answer within 100 ms/,
})) {
  test(`a ${leg} reply is none`, async () => {
    const reply = await ask(leg)
    assert.ok(!reply.ok)
    assert.match(reply.message, message)
  })
}
