import assert from 'node:assert/strict'
import { beforeEach, test } from 'node:test'
import type { Method } from '../../shared/requests.ts'
import type { Sender } from '../../shell/platform.ts'
import { type Handlers, RequestServer } from './request-server.ts'

const pageUrl = 'https://corvane.localhost/index.html'
const identity = { pid: 4108, sessionId: 'session', accountId: 7 }
const from = (url: string | null) => ({ url, window: { pageUrl } }) as Sender

/** Everything that the server did, in its order. */
let steps: unknown[][]
let server: RequestServer
beforeEach(() => {
  steps = []
  const admit = (request: unknown) => {
    steps.push(['admit', request])
    if (request === 'stranger') throw new Error('DAILY_POLICY_CLIENT_UNKNOWN: nobody')
    return identity
  }
  server = new RequestServer({
    developerTools: false,
    authorizeDailyPolicy: admit,
    squadGearAccount: admit,
    announcePolicySaved: (...news) => steps.push(['announce', ...news]),
    wakeRoutine: accountId => steps.push(['wake', accountId]),
  })
})

function serve(method: Method, answer: (...args: unknown[]) => unknown = () => 'answer') {
  const handler = (...args: unknown[]) => {
    steps.push(['handle', ...args])
    return answer(...args)
  }
  server.registerAll({ [method]: handler } as Partial<Handlers>)
}

for (const [url, answered] of [
  [pageUrl, true],
  [`${pageUrl}#settings`, true],
  [`${pageUrl}?other`, false],
  ['https://corvane.localhost/', false],
  ['http://corvane.localhost/index.html', false],
  [null, false],
] as const)
  test(`a request from ${url} is ${answered ? 'answered' : 'refused'}`, () => {
    serve('getTabs')
    const ask = () => server.handle('getTabs', [], from(url))
    if (answered) assert.equal(ask(), 'answer')
    else assert.throws(ask, { message: 'Untrusted IPC sender.' })
    assert.equal(steps.length, answered ? 1 : 0)
  })

for (const { name, method, args, expected } of [
  {
    name: 'is announced as it was stored, and then wakes the account',
    method: 'saveTagArenaSettings',
    args: [7, 'sent'],
    expected: [
      ['handle', 7, 'sent'],
      ['announce', 7, 'tag-arena', 'stored'],
      ['wake', 7],
    ],
  },
  {
    name: 'of an admitted client goes by its account',
    method: 'saveDailyPolicy',
    args: [identity, 'sent'],
    expected: [
      ['admit', identity],
      ['handle', identity, 'sent'],
      ['announce', 7, 'daily', 'stored'],
    ],
  },
  {
    name: 'for an account is handled for the client that shows it',
    method: 'saveSquadGearArea',
    args: [7, 'forge'],
    expected: [
      ['admit', 7],
      ['handle', identity, 'forge'],
      ['wake', 7],
    ],
  },
] as const)
  for (const answer of [() => 'stored', async () => 'stored'])
    test(`what is saved ${name}${answer() === 'stored' ? '' : ', also when it takes its time'}`, async () => {
      serve(method, answer)
      assert.equal(await server.handle(method, [...args], from(pageUrl)), 'stored')
      assert.deepEqual(steps, expected)
    })

test('what is refused spreads no news', async () => {
  serve('saveTagArenaSettings', async () => {
    throw new Error('Invalid settings.')
  })
  await assert.rejects(async () => server.handle('saveTagArenaSettings', [7], from(pageUrl)), /Invalid settings/)
  assert.deepEqual(steps, [['handle', 7]])
  serve('saveDailyPolicy')
  assert.throws(() => server.handle('saveDailyPolicy', ['stranger'], from(pageUrl)), /^Error: DAILY_POLICY_CLIENT/)
  assert.equal(steps.length, 2)
})

test('only requests of the table get a handler, those of developer tools only with them', () => {
  assert.throws(() => server.registerAllowlisted('constructor', () => {}), /the request constructor/)
  serve('bannerGallery.list')
  for (const method of ['bannerGallery.list', 'getTabs', 'constructor'])
    assert.throws(() => server.handle(method, [], from(pageUrl)), {
      message: `NOT_AVAILABLE: ${method} is not offered here.`,
    })
})
