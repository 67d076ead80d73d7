import assert from 'node:assert/strict'
import { PassThrough } from 'node:stream'
import { test } from 'node:test'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { attachToPage, loadPage } from './browser-page.ts'
import { DebuggingPipe } from './debugging-pipe.ts'
import { watchPageErrors } from './page-errors.ts'

interface Command {
  method: string
  params: { targetId: string }
}

/** The pipe to a browser that carries out every command; `act` may say what comes of it, and let it tell more before. */
function fakeBrowser(
  act: (command: Command, tell: (method: string, params: object) => void) => unknown,
): DebuggingPipe {
  const fromBrowser = new PassThrough()
  const toBrowser = new PassThrough()
  const say = (message: object) => fromBrowser.write(`${JSON.stringify(message)}\0`)
  toBrowser.on('data', chunk => {
    const { id, ...command } = JSON.parse(String(chunk).slice(0, -1))
    const result = act(command, (method, params) => say({ method, params })) ?? {}
    say({ id, result })
  })
  return new DebuggingPipe(fromBrowser, toBrowser)
}

test('the window’s page is found among the pages that a browser has of its own', async () => {
  const closed: string[] = []
  const pipe = fakeBrowser(({ method, params }, tell) => {
    if (method === 'Target.closeTarget') closed.push(params.targetId)
    if (method === 'Target.setAutoAttach')
      for (const [targetId, url] of [
        ['side-bar', 'edge://side-bar/'],
        ['ours', 'data:text/html,Corvane'],
        ['new-window', 'edge://newtab/'],
      ])
        tell('Target.attachedToTarget', { targetInfo: { type: 'page', targetId, url } })
  })
  const page = await attachToPage(pipe)
  assert.equal(page.mainFrame, 'ours')
  assert.deepEqual(closed, ['new-window'])
})

test('a page of whose load the browser says nothing, or that another load overtook, is loaded again', async () => {
  const url = 'https://corvane.localhost/index.html'
  let loads = 0
  const pipe = fakeBrowser((_, tell) => {
    if (++loads === 1) return
    if (loads === 2) return { errorText: 'net::ERR_ABORTED' }
    tell('Page.frameNavigated', { frame: { id: 'ours', url } })
    tell('Page.loadEventFired', {})
  })
  await loadPage(pipe, { send: pipe.send, mainFrame: 'ours', closed: Promise.resolve() }, url, 5)
  assert.equal(loads, 3)
})

test('a page that dies is loaded again at once, and one that dies again at once waits', async t => {
  t.mock.timers.enable({ apis: ['setTimeout'] })
  let loads = 0
  const pipe = fakeBrowser(({ method }, tell) => {
    if (method === 'Page.reload') loads++
    if (loads < 5) tell('Target.targetCrashed', { targetId: 'ours', status: 'killed', errorCode: 9 })
  })
  const page = { send: pipe.send, mainFrame: 'ours', closed: Promise.resolve() }
  await watchPageErrors(pipe, page, () => {})
  for (const [ms, expected] of [
    [0, 1],
    [4000, 1],
    [1000, 2],
  ] as const) {
    t.mock.timers.tick(ms)
    for (let turns = 0; turns < 5; turns++) await nextTurn()
    assert.equal(loads, expected)
  }
})
