import assert from 'node:assert/strict'
import { test } from 'node:test'
import { fetchSnapshot, readReply } from './fetch-snapshot.ts'
import { MESSAGE } from './observer-failures.ts'

const badResponse = (reason: string) => ({
  ok: false,
  code: 'ENGINE_BAD_RESPONSE',
  message: MESSAGE.ENGINE_BAD_RESPONSE(7, reason),
})
const otherVersion = (actual: string) => ({
  ok: false,
  code: 'ENGINE_API_VERSION_MISMATCH',
  message: `Engine reported engine_api_version ${actual}; this UI implements 29. The tab refuses the snapshot until engines and UI are updated together.`,
})

const replies: { name: string; status?: number; body: string; result: object }[] = [
  {
    name: "the engine's own failure, word for word",
    status: 404,
    body: '{"ok":false,"code":"CLIENT_GONE","message":"PID 7 has ended."}',
    result: { ok: false, code: 'CLIENT_GONE', message: 'PID 7 has ended.' },
  },
  {
    name: 'a refusal without words',
    status: 500,
    body: 'Oops',
    result: badResponse('HTTP 500 body is not contract JSON'),
  },
  {
    name: 'a refusal of another form',
    status: 500,
    body: '{"ok":"false","code":"X","message":"x"}',
    result: badResponse('HTTP 500 body is not contract JSON'),
  },
  {
    name: 'a refusal that would fill the window',
    status: 500,
    body: JSON.stringify({ ok: false, code: 'X', message: 'x'.repeat(100_000) }),
    result: badResponse('HTTP 500 body is not contract JSON'),
  },
  { name: 'half a body', body: '{"ok":', result: badResponse('HTTP 200 body is not valid JSON') },
  { name: 'a body of which nothing was kept', body: '', result: badResponse('HTTP 200 body is not valid JSON') },
  { name: 'an older contract', body: '{"engine_api_version":28}', result: otherVersion('28') },
  { name: 'no contract', body: '{}', result: otherVersion('missing') },
  {
    name: 'a broken contract, whose reason is cut',
    body: JSON.stringify({ engine_api_version: 29, ['🂡'.repeat(70)]: 1 }),
    result: {
      ok: false,
      code: 'ENGINE_SCHEMA_INVALID',
      message: `Snapshot body rejected: unknown member envelope.${'🂡'.repeat(40)}(truncated). This UI refuses to interpret a body that does not match the contract's declared shape.`,
    },
  },
]
for (const { name, status = 200, body, result } of replies) {
  test(`an observer may answer with ${name}`, () => assert.deepEqual(readReply(7, status, body), result))
}

test('an observer that cannot be reached is a result too', async () => {
  const result = await fetchSnapshot(7, 1)
  assert.deepEqual(result, {
    ok: false,
    code: 'ENGINE_CONNECT_REFUSED',
    message: MESSAGE.ENGINE_CONNECT_REFUSED(7),
  })
})
