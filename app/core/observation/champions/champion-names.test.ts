import assert from 'node:assert/strict'
import { mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { decodeChampionNames } from './champion-names.ts'
import { championCatalog, loadLiveChampionNamesAsync } from './champion-names-live.ts'
import { lz4DecompressBlock } from './lz4-block-array.ts'
import { candidateCachePaths } from './static-data-files.ts'
import { type CacheContent, encodeCache, install, leaderAura, sampleContent } from './test-cache-file.ts'

function decodeWith(change: (content: CacheContent) => void) {
  const content = sampleContent()
  change(content)
  return decodeChampionNames(encodeCache(content))
}

test('names come from the localisation first, grades and auras from the hero types', () => {
  const catalog = decodeWith(({ names, heroes }) => {
    names[50] = ' '
    heroes.push(
      { i: 50, g: 1, hn: { d: 'By its record' } },
      { i: 1432, g: 2, hn: { d: 'A variant' } },
      { i: 10, g: 4, hn: { d: 'Not this' } },
      { i: 60, g: 2, hn: null, ls: [leaderAura(1, 20.96, null)] },
    )
  })
  assert.deepEqual(catalog?.names, {
    10: 'Vergis',
    30: 'Apothecary',
    40: 'Coldheart',
    50: 'By its record',
    1432: 'A variant',
  })
  assert.equal(catalog.provenance.variantEntries, 2)
  assert.equal(catalog.rarity[1432], 2)
  assert.deepEqual(Object.keys(catalog.auras), ['30', '60', '90'])
  const unlimited = { area: null, element: null, faction: null, rarity: null }
  assert.deepEqual(catalog.auras[60], [{ stat: 1, amount: 21, isFlat: false, ...unlimited }])
})

const refused: Record<string, (content: CacheContent) => void> = {
  'another language': ({ names }) => Object.assign(names, { 40: 'Froidcœur' }),
  'a grade above 6': ({ heroes }) => heroes.push({ i: 70, g: 7 }),
  'a hero type without an id': ({ heroes }) => heroes.push({ g: 2 }),
  'an aura whose amount is no whole number': ({ heroes }) =>
    heroes.push({ i: 70, g: 2, ls: [leaderAura(1, 20.9, null)] }),
  'an aura without an amount': ({ heroes }) => heroes.push({ i: 70, g: 2, ls: [{ p: 1, b: true }] }),
}
for (const [fault, change] of Object.entries(refused)) {
  test(`a file with ${fault} is refused whole`, () => assert.equal(decodeWith(change), null))
}

test('a file with a damaged envelope is refused whole', () => {
  const file = encodeCache(sampleContent())
  assert.ok(decodeChampionNames(file))
  assert.equal(decodeChampionNames(file.subarray(0, -1)), null)
  assert.equal(decodeChampionNames(Buffer.alloc(0)), null)
  assert.equal(decodeChampionNames(encodeCache(sampleContent(), { type: 99 })), null)
  assert.equal(decodeChampionNames(encodeCache(sampleContent(), { sizeOffset: 1 })), null)
})

test('an LZ4 block may repeat what it is just writing, and never reaches outside itself', () => {
  const repeating = [0x2f, 0x61, 0x62, 2, 0, 1, 0x10, 0x63]
  assert.equal(lz4DecompressBlock(Buffer.from(repeating), 23)?.toString(), `${'ab'.repeat(11)}c`)
  assert.equal(lz4DecompressBlock(Buffer.from(repeating), 22), null)
  assert.equal(lz4DecompressBlock(Buffer.from(repeating), 24), null)
  for (const offset of [0, 3]) assert.equal(lz4DecompressBlock(Buffer.from([0x20, 1, 2, offset, 0]), 6), null)
})

const folder = mkdtempSync(join(tmpdir(), 'corva-champions-'))
after(() => rmSync(folder, { recursive: true }))

test('the newest version comes first, whichever game folder holds it', () => {
  const root = join(folder, 'versions')
  for (const [game, version] of [
    ['Raid', '11.90.1'],
    ['My RAID copy', '11.100.0'],
    ['Raid', '11.9'],
  ] as const)
    install(root, version, Buffer.alloc(1), game)
  const versions = candidateCachePaths(root).map(candidate => candidate.gameVersion)
  assert.deepEqual(versions, ['11.100.0', '11.90.1', '11.9'])
  assert.deepEqual(candidateCachePaths(join(folder, 'no game')), [])
})

test('the newest readable file is decoded once and then kept on disk until it changes', async () => {
  const root = join(folder, 'game')
  const diskCache = join(folder, 'profile', 'champion-catalog-cache.json')
  const load = () => loadLiveChampionNamesAsync({ root, diskCache })
  const kept = () => JSON.parse(readFileSync(diskCache, 'utf8'))

  const path = install(root, '11.2.0', encodeCache(sampleContent()))
  assert.equal((await load())?.provenance.gameVersion, '11.2.0')
  assert.equal(kept().sourcePath, path)

  const marked = kept()
  marked.result.names[99] = 'From the disk cache'
  writeFileSync(diskCache, JSON.stringify(marked))
  assert.equal((await load())?.names[99], 'From the disk cache')

  utimesSync(path, 1, marked.mtimeMs / 1000 + 1)
  assert.equal((await load())?.names[99], undefined)

  install(root, '11.3.0', Buffer.from('not a cache file'))
  assert.equal((await load())?.provenance.gameVersion, '11.2.0')
})

test('a launch loads the catalogue once, even when the game comes later', async () => {
  const root = join(folder, 'late game')
  const catalog = championCatalog({ root, diskCache: join(folder, 'late.json') })
  assert.equal(await catalog(), null)
  install(root, '11.2.0', encodeCache(sampleContent()))
  assert.equal(await catalog(), null)
})
