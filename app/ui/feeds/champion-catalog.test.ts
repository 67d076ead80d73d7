import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ChampionCatalog } from '../../shared/champions.ts'
import { championCatalog, fetchChampionCatalog, followChampionCatalog } from './champion-catalog.ts'
import { stubPage } from './test-page.ts'

test('asks the core once for the whole window, and again only after an empty answer', async () => {
  const catalog = { names: { 10: 'Live' } } as unknown as ChampionCatalog
  const replies = [() => Promise.reject(new Error('closed')), async () => null, async () => catalog]
  let asked = 0
  stubPage({ getChampionNames: () => replies[asked++]?.() })
  const heard: string[] = []
  followChampionCatalog(() => {
    const { names, fallbackNames } = championCatalog()
    heard.push(names?.[10] ?? fallbackNames?.[10] ?? 'nothing')
  })
  followChampionCatalog(() => {})
  assert.equal(championCatalog().settled, false)
  await fetchChampionCatalog()
  assert.deepEqual([heard, asked], [['nothing', 'Vergis'], 1])

  await fetchChampionCatalog({ refreshIfNull: true })
  assert.deepEqual([heard.length, asked], [2, 2], 'another empty answer is no news')
  const [first, second] = await Promise.all([1, 2].map(() => fetchChampionCatalog({ refreshIfNull: true })))
  assert.deepEqual([first?.names, first?.rarity, first], [catalog.names, null, second])
  await fetchChampionCatalog({ refreshIfNull: true })
  assert.deepEqual([heard, asked], [['nothing', 'Vergis', 'Live'], 3])
})
