import assert from 'node:assert/strict'
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, before, beforeEach, test } from 'node:test'
import { setTimeout as delay } from 'node:timers/promises'
import { Dialogs } from './dialogs.ts'
import { showWarningBox } from './over-page.ts'
import { openTestWindow, type TestWindow, testWindowOptions } from './test-window.ts'
import { BrowserWindow } from './window.ts'

const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="7"/>'
const files = {
  'index.html': `<!doctype html><title>Page</title><script type="module" src="/main.js"></script>
    <a id="out" href="https://example.com/" target="_blank">out</a><a id="away" href="https://example.com/">away</a>`,
  'main.js': 'globalThis.parts = import("./part.js")',
  'part.js': 'export const name = "part"',
  'corvane.ico': 'icon',
}
let shown: TestWindow
const run = (body: string) => shown.window.run(body)

before(async () => {
  const headers = { 'content-type': 'image/svg+xml' }
  shown = await openTestWindow(files, undefined, {
    'corva-art': async url => ({ status: 200, headers, body: url === 'corva-art://banner/7' ? svg : '' }),
  })
  writeFileSync(join(shown.folder, 'secret.txt'), 'secret')
})
after(() => shown.end())
beforeEach(() => {
  shown.errors.length = 0
})

test('the page gets its files and pictures, and nothing from elsewhere', async () => {
  const survey = `
    const status = url => fetch(url).then(reply => reply.status, () => 'refused')
    const width = src => new Promise(resolve => {
      const picture = new Image()
      picture.onload = () => resolve(picture.width)
      picture.onerror = () => resolve('refused')
      picture.src = src
    })
    return Promise.all([
      (await parts).name, status('/corvane.ico'), status('/none.js'), status('/..%2Fsecret.txt'),
      status('https://example.com/'), width('corva-art://banner/7'), width('corva-art://banner/8'),
    ])`
  assert.deepEqual(await run(survey), ['part', 200, 404, 404, 'refused', 7, 'refused'])
})

test('no call to another browser leaves the page', async t => {
  let packets = 0
  const server = createSocket('udp4', () => packets++).bind(0, '127.0.0.1')
  t.after(() => server.close())
  await once(server, 'listening')
  const found = await run(`
    const call = new RTCPeerConnection({ iceServers: [{ urls: 'stun:127.0.0.1:${server.address().port}' }] })
    call.createDataChannel('data')
    const ways = []
    const searched = new Promise(resolve => {
      call.onicecandidate = ({ candidate }) => candidate ? ways.push(candidate.candidate) : resolve()
    })
    await call.setLocalDescription()
    await searched
    return ways`)
  assert.deepEqual([found, packets], [[], 0])
})

const ways = {
  'a link': 'away.click()',
  'a link to another window': 'out.click()',
  'a script': 'location = "https://example.com/"',
  'a script to a file': 'location = "/part.js"',
  'a script to an empty page': 'location = "about:blank"',
  'a page of its own making': 'location = URL.createObjectURL(new Blob(["page"], { type: "text/html" }))',
  'another program': 'location = "mailto:a@example.com"',
  'a new window': 'if (window.open("/index.html")) throw new Error("opened")',
}
for (const [name, script] of Object.entries(ways))
  test(`${name} leads nowhere, without a word`, async () => {
    await run(`globalThis.stayed = ${JSON.stringify(name)}; ${script}`)
    await run('await new Promise(resolve => setTimeout(resolve, 50))')
    assert.deepEqual(await run('return [stayed, location.href]'), [name, shown.window.pageUrl])
    const { targetInfos } = await (await shown.window.page()).send('Target.getTargets')
    assert.equal(targetInfos.filter(({ type }) => type === 'page').length, 1)
    assert.deepEqual(shown.errors, [])
  })

test('no way leads back to the empty page of the start, and whoever gets there gets the page', async () => {
  const { window } = shown
  const { send } = await window.page()
  const history = async () => (await send('Page.getNavigationHistory')).entries.map(({ url }) => url)
  assert.deepEqual(await history(), [window.pageUrl])
  await run('globalThis.isLeft = true')
  await send('Page.navigate', { url: 'data:text/html,' })
  while ((await run('return globalThis.isLeft ?? location.href').catch(() => null)) !== window.pageUrl) await delay(5)
  while ((await history()).length > 1) await delay(5)
})

test('a window that the operator opens from a link is closed again', async () => {
  const { send } = await shown.window.page()
  const [x, y] = (await run('const { x, y } = away.getBoundingClientRect(); return [x + 2, y + 2]')) as number[]
  const control = 2
  const click = async () => {
    for (const type of ['mousePressed', 'mouseReleased'] as const)
      await send('Input.dispatchMouseEvent', { type, x, y, button: 'left', clickCount: 1, modifiers: control } as never)
  }
  const pages = async () => (await send('Target.getTargets')).targetInfos.filter(({ type }) => type === 'page').length
  // On a busy machine it can be gone before anybody looks; then another one is opened.
  for (let looks = 0; (await pages()) === 1; looks++) await (looks % 200 === 0 ? click() : delay(5))
  while ((await pages()) > 1) await delay(5)
})

test('a script run in the page answers nothing, null or its failure', async () => {
  assert.equal(await run('await null // the end'), undefined)
  assert.equal(await run('return null'), null)
  await assert.rejects(run('throw new RangeError("too\\nfar")'), { name: 'RangeError', message: 'too\nfar' })
  await assert.rejects(run('return )'), { name: 'SyntaxError' })
})

test('a script may wait for what never comes', async () => {
  const { send } = await shown.window.page()
  let waits = true
  run('await new Promise(() => {})').catch(() => {
    waits = false
  })
  await run('')
  await send('HeapProfiler.collectGarbage')
  await run('')
  assert.ok(waits)
})

test('uncaught errors, error messages and failed loads are reported', async () => {
  await run(`
    setTimeout(() => { throw new Error('uncaught') })
    console.error('told', 7)
    await fetch('/none.js')`)
  for (const trace of [/Error: uncaught/, /^told 7$/m, /404.*none\.js/])
    while (!trace.test(shown.errors.join('\n'))) await delay(5)
})

test('a window for which the screen has no room is fitted into it', async t => {
  const folder = join(shown.folder, 'large')
  const options = { ...testWindowOptions(join(folder, 'page'), files), width: 2400, height: 1000 }
  const window = new BrowserWindow(options, { folder: join(folder, 'window'), schemes: new Map() })
  t.after(() => window.close())
  await window.loaded
  assert.deepEqual(await window.bounds(), { x: 0, y: 10, width: 1920, height: 1000 })
})

test('a page that is loaded anew before the window has its place comes all the same', async t => {
  const folder = join(shown.folder, 'hasty')
  const options = testWindowOptions(join(folder, 'page'), files)
  const window = new BrowserWindow(options, { folder: join(folder, 'window'), schemes: new Map() })
  t.after(() => window.close())
  const { send } = await window.page()
  await send('Page.reload')
  await window.loaded
  const address = () => window.run('return location.href')
  // The window and the browser may both have put the page in place of the empty one, the second of them only now.
  assert.equal(await address().catch(address), window.pageUrl)
})

test('a window that the operator closes is not lost', async () => {
  const closed = await openTestWindow(files)
  const { send, mainFrame } = await closed.window.page()
  const isLost = new Promise<boolean>(resolve => closed.window.once('closed', resolve))
  send('Target.closeTarget', { targetId: mainFrame }).catch(() => {})
  assert.equal(await isLost, false)
  await closed.end()
})

test('the window is placed, maximized and put back', async () => {
  const { window } = shown
  const bounds = { x: 100, y: 50, width: 800, height: 600 }
  await window.setBounds(bounds)
  assert.deepEqual(await window.workArea(), { x: 0, y: 0, width: 1920, height: 1040 })
  await window.maximize()
  assert.equal(await window.isMaximized(), true)
  await window.unmaximize()
  assert.deepEqual([await window.isMaximized(), await window.bounds()], [false, bounds])
})

test('minimizing and restoring are told', async () => {
  const { window } = shown
  const { send } = await window.page()
  const { windowId } = await send('Browser.getWindowForTarget')
  for (const [event, windowState] of [
    ['minimize', 'minimized'],
    ['restore', 'normal'],
  ] as const) {
    const told = new Promise<void>(resolve => window.once(event, resolve))
    await send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
    await told
  }
})

const untilBoxIsThere = `
  while (document.documentElement.lastElementChild === document.body) await new Promise(requestAnimationFrame)`

test('a warning box answers to the keyboard, never to the page', async () => {
  const page = await shown.window.page()
  const box = {
    title: 'Corvane',
    message: 'End <b>it</b>?',
    buttons: ['Cancel', 'End', 'Later'],
    default: 1,
    cancel: 0,
  }
  const press = async (key: string, code: number) => {
    for (const type of ['rawKeyDown', 'char', 'keyUp'] as const)
      await page.send('Input.dispatchKeyEvent', {
        type,
        key,
        code: key,
        windowsVirtualKeyCode: code,
        text: type === 'char' ? '\r' : undefined,
      })
  }
  const answers: unknown[] = []
  for (const keys of [
    [['Enter', 13]],
    [['Escape', 27]],
    [
      ['Tab', 9],
      ['Enter', 13],
    ],
  ] as [string, number][][]) {
    const answer = showWarningBox(page, box)
    await run(`
      ${untilBoxIsThere}
      const host = document.documentElement.lastElementChild
      if (host.shadowRoot) throw new Error('The page can reach into the box.')
      for (const type of ['click', 'cancel', 'keydown'])
        host.dispatchEvent(Object.assign(new Event(type, { bubbles: true }), { key: 'Enter' }))
      out.focus()`)
    for (const [key, code] of keys) await press(key, code)
    answers.push(await answer)
  }
  assert.deepEqual(answers, [1, 0, 2])
  assert.equal(await run('return document.documentElement.children.length'), 2)
})

for (const [what, script] of Object.entries({
  hides: 'document.documentElement.style.display = "none"',
  removes: 'box.remove()',
  covers: `
    const cover = document.body.appendChild(document.createElement('p'))
    Object.assign(cover, { popover: 'manual', textContent: 'Go on?' }).showPopover()`,
}))
  test(`a warning box that the page ${what} is closed`, async () => {
    const page = await shown.window.page()
    const box = { title: 'Corvane', message: 'End it?', buttons: ['End', 'Cancel'], default: 0, cancel: 1 }
    const answer = showWarningBox(page, box)
    await run(`
      ${untilBoxIsThere}
      await new Promise(resolve => setTimeout(resolve, 200))
      const box = document.documentElement.lastElementChild
      ${script}`)
    assert.equal(await answer, 1)
    await run('document.documentElement.style.display = ""; document.querySelector("[popover]")?.remove()')
  })

test('a window that is never shown asks for no file', async () => {
  const dialog = { title: 'Choose', filter: { name: 'Any', extensions: ['txt'] } }
  assert.equal(await new Dialogs(true).openFile(dialog, shown.window), null)
})

test('a page that ends unexpectedly fails its script and is loaded again', async () => {
  const { send } = await shown.window.page()
  const script = run('await new Promise(() => {})')
  send('Page.crash').catch(() => {})
  await assert.rejects(script, /crashed/)
  assert.match(shown.errors.join(), /loaded again/)
  assert.equal(await run('return location.href'), shown.window.pageUrl)
})
