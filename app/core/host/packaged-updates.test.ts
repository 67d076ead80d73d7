import assert from 'node:assert/strict'
import { generateKeyPairSync } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, afterEach, mock, test } from 'node:test'
import type { DesktopUpdateStatus } from '../../shared/desktop-update.ts'
import type { Shell } from '../../shell/platform.ts'
import { PackagedUpdates, updateRequests } from './packaged-updates.ts'

const folder = mkdtempSync(join(tmpdir(), 'corva-packaged-'))
const system = Object.getOwnPropertyDescriptor(process, 'platform') as PropertyDescriptor
after(() => rmSync(folder, { recursive: true }))
afterEach(() => {
  Object.defineProperty(process, 'platform', system)
  mock.timers.reset()
})
mock.method(console, 'error', () => {})

const pem = (kind: 'ed25519' | 'ed448') =>
  generateKeyPairSync(kind as 'ed25519').publicKey.export({ type: 'spki', format: 'pem' })
const feed = { url: 'https://127.0.0.1:9/corvane', publicKey: pem('ed25519') }

function updatesOf({ platform = 'win32', installed = true, demo = false, smoke = false, feedFile = feed as unknown }) {
  Object.defineProperty(process, 'platform', { value: platform })
  const file = join(folder, 'desktop-update-feed.json')
  rmSync(file, { force: true })
  if (feedFile) writeFileSync(file, JSON.stringify(feedFile))
  const published: DesktopUpdateStatus[] = []
  const updates = new PackagedUpdates({
    shell: { installed, version: '1.4.0', folders: { resources: folder } } as Shell,
    mode: { demo, smoke },
    profile: folder,
    publish: status => published.push(status),
  })
  return { updates, published }
}

for (const [name, situation, phase] of [
  ['an installed build for Windows', {}, 'idle'],
  ['another system', { platform: 'linux' }, 'unavailable'],
  ['a checkout', { installed: false }, 'unavailable'],
  ['demo mode', { demo: true }, 'unavailable'],
  ['a smoke run', { smoke: true }, 'unavailable'],
  ['a build without a feed', { feedFile: null }, 'unavailable'],
  ['a feed without encryption', { feedFile: { ...feed, url: 'http://127.0.0.1/' } }, 'unavailable'],
  ['a feed with a query', { feedFile: { ...feed, url: `${feed.url}?a=b` } }, 'unavailable'],
  ['a feed with a key of another kind', { feedFile: { ...feed, publicKey: pem('ed448') } }, 'unavailable'],
] as const)
  test(`updates in ${name} are ${phase}`, () => {
    const { updates } = updatesOf(situation)
    assert.equal(updates.getUpdates().status.phase, phase)
  })

test('nothing is looked for until the system has been up for a while', () => {
  mock.timers.enable({ apis: ['setTimeout', 'setInterval'] })
  const { updates, published } = updatesOf({})
  updates.startLater()
  mock.timers.tick(14_999)
  assert.deepEqual([updateRequests(updates).getDesktopUpdateStatus().phase, published], ['unavailable', []])
  mock.timers.tick(1)
  assert.deepEqual(
    published.map(status => status.phase),
    ['idle', 'checking'],
  )
  updates.stop()

  const early = updatesOf({})
  early.updates.startLater()
  early.updates.stop()
  mock.timers.tick(15_000)
  assert.deepEqual(early.published, [])
})
