import assert from 'node:assert/strict'
import { createHash } from 'node:crypto'
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  symlinkSync,
  truncateSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, test } from 'node:test'
import type { AppWindow, OpenFileDialog, Sender } from '../../shell/platform.ts'
import { BannerArtwork } from './banner-artwork.ts'
import { galleryRequests } from './requests.ts'

let root: string
let artwork: BannerArtwork
const at = (...path: string[]) => join(root, ...path)

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'corva-banners-'))
  mkdirSync(at('gallery', 'originals'), { recursive: true })
  mkdirSync(at('gallery', 'thumbnails'))
  artwork = new BannerArtwork(at('banner-artwork'))
})
afterEach(() => rmSync(root, { recursive: true }))

const jpeg = Buffer.from('\xff\xd8\xff\xe0 a photograph', 'latin1')
const id = 'a'.repeat(20)
const item = { id, title: 'Keep at dusk', original: 'originals/keep.png', thumbnail: `thumbnails/${id}.webp` }

function writeCatalog(...items: object[]): string {
  const file = at('gallery', 'catalog.json')
  writeFileSync(file, `\ufeff${JSON.stringify({ items })}`)
  return file
}

test('a picture is served as what it is, whatever its file was called', async () => {
  writeFileSync(at('photo.png'), jpeg)
  const picture = await artwork.importFile(at('photo.png'))
  const digest = createHash('sha256').update(jpeg).digest('hex')
  assert.equal(picture, `local/${digest}.jpg`)
  assert.equal(await artwork.importFile(at('photo.png')), picture)
  assert.deepEqual(readdirSync(at('banner-artwork')), [`${digest}.jpg`])

  const address = `corva-art://image/${digest}.jpg`
  const { status, headers, body } = await artwork.serve(address, false)
  assert.deepEqual([status, headers['Content-Type'], body], [200, 'image/jpeg', jpeg])
  for (const wrong of [
    `${address}?size=1`,
    `${address}#top`,
    address.replace('.jpg', '.jpeg'),
    address.replace('.jpg', '.png'),
    'corva-art://image/..%2Fgallery-source.txt',
    'corva-art://image/gallery-source.txt',
  ])
    assert.deepEqual(await artwork.serve(wrong, true), { status: 404, headers: {}, body: '' }, wrong)
})

test('only pictures of a bounded size are taken', async () => {
  writeFileSync(at('film.png'), 'GIF89a')
  await assert.rejects(artwork.importFile(at('film.png')), { message: 'Choose a PNG, JPEG or WebP image.' })
  truncateSync(at('film.png'), 32 * 1024 * 1024 + 1)
  for (const file of ['film.png', 'gallery'])
    await assert.rejects(artwork.importFile(at(file)), { message: 'Choose a file smaller than 32 MiB.' })
})

test('a gallery stays connected, and shows only what is in it', async () => {
  const catalog = writeCatalog(
    { ...item, name: 'keep', group: 5, areas: ['Doom Tower'], themes: ['night'] },
    { ...item, id: 'b'.repeat(20) },
    { ...item, id: 'c'.repeat(20), thumbnail: `thumbnails/${'c'.repeat(20)}.webp`, original: '../photo.png' },
  )
  const entries = [{ id, name: 'Keep at dusk', search: 'keep Doom Tower night' }]
  assert.equal(await artwork.list(), null)
  assert.deepEqual(await artwork.connect(catalog), entries)
  artwork = new BannerArtwork(at('banner-artwork'))
  assert.deepEqual(await artwork.list(), entries)

  writeFileSync(at('secret.png'), jpeg)
  for (const path of [item.original, item.thumbnail]) symlinkSync(at('secret.png'), at('gallery', path))
  const outside = { message: 'The image is outside the gallery folder.' }
  await assert.rejects(artwork.importFromCatalog(id), outside)
  const thumbnail = `corva-art://thumb/${id}`
  assert.equal((await artwork.serve(thumbnail, true)).status, 404)
  for (const path of [item.original, item.thumbnail]) {
    unlinkSync(at('gallery', path))
    writeFileSync(at('gallery', path), jpeg)
  }
  assert.match(await artwork.importFromCatalog(id), /^local\/[0-9a-f]{64}\.jpg$/)
  assert.deepEqual(
    [(await artwork.serve(thumbnail, true)).status, (await artwork.serve(thumbnail, false)).status],
    [200, 404],
  )
  await assert.rejects(artwork.importFromCatalog('b'.repeat(20)), {
    message: 'The image is no longer in the connected gallery.',
  })
})

test('a gallery that cannot be read says so until another one is connected', async () => {
  const catalog = writeCatalog(item)
  await artwork.connect(catalog)
  writeFileSync(catalog, 'no JSON')
  artwork = new BannerArtwork(at('banner-artwork'))
  const unavailable = { message: 'The connected gallery is unavailable. Reconnect its catalog.json file.' }
  await assert.rejects(artwork.list(), unavailable)
  for (const [items, message] of [
    [Array(10_001).fill(item), 'Choose the gallery’s catalog.json file.'],
    [[{ ...item, thumbnail: 'thumbnails/keep.webp' }], 'The gallery catalog contains no supported images.'],
  ] as const)
    await assert.rejects(artwork.connect(writeCatalog(...items)), { message })
  writeCatalog(item)
  await assert.rejects(artwork.list(), unavailable)
  assert.equal((await artwork.connect(catalog))?.length, 1)

  unlinkSync(catalog)
  assert.equal(await new BannerArtwork(at('banner-artwork')).list(), null)
  mkdirSync(at('default'))
  writeFileSync(at('default', 'catalog.json'), JSON.stringify({ items: [item] }))
  const withDefault = new BannerArtwork(at('banner-artwork'), at('default', 'catalog.json'))
  assert.equal((await withDefault.list())?.length, 1)
})

test('the operator picks files in a dialog; cancelling it changes nothing', async () => {
  const dialogs: OpenFileDialog[] = []
  const answers = [null, null, writeCatalog(item)]
  const requests = galleryRequests(artwork, async dialog => {
    dialogs.push(dialog)
    return answers.shift() ?? null
  })
  const sender = { window: {} as AppWindow } as Sender
  assert.equal(await requests['bannerGallery.choose'](sender), null)
  assert.equal(await requests['bannerGallery.connect'](sender), null)
  assert.equal(await requests['bannerGallery.list'](), null)
  assert.equal((await requests['bannerGallery.connect'](sender))?.length, 1)
  assert.deepEqual(
    dialogs.slice(0, 2).map(({ title }) => title),
    ['Choose banner artwork', 'Connect the artwork gallery'],
  )
})
