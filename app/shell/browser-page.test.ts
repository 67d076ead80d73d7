import assert from 'node:assert/strict'
import { PassThrough } from 'node:stream'
import { test } from 'node:test'
import { attachToPage } from './browser-page.ts'
import { DebuggingPipe } from './debugging-pipe.ts'

test('the window’s page is found among the pages that a browser has of its own', async () => {
  const fromBrowser = new PassThrough()
  const toBrowser = new PassThrough()
  const say = (message: object) => fromBrowser.write(`${JSON.stringify(message)}\0`)
  const closed: string[] = []
  toBrowser.on('data', chunk => {
    const { id, method, params } = JSON.parse(String(chunk).slice(0, -1))
    if (method === 'Target.closeTarget') closed.push(params.targetId)
    if (method === 'Target.setAutoAttach')
      for (const [targetId, url] of [
        ['side-bar', 'edge://side-bar/'],
        ['ours', 'data:text/html,Corvane'],
        ['new-window', 'edge://newtab/'],
      ])
        say({ method: 'Target.attachedToTarget', params: { targetInfo: { type: 'page', targetId, url } } })
    say({ id, result: {} })
  })
  const page = await attachToPage(new DebuggingPipe(fromBrowser, toBrowser))
  assert.equal(page.mainFrame, 'ours')
  assert.deepEqual(closed, ['new-window'])
})
