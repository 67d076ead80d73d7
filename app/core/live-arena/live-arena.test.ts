import assert from 'node:assert/strict'
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from 'node:test'
import { playGame } from '../../../simulator/actions/test-play.ts'
import { fighters } from '../../../simulator/game/champions.ts'
import { resource } from '../../shared/resources.ts'
import { liveArenaDefaults } from '../../shared/settings/live-arena.ts'
import { championCatalog } from '../observation/champions/champion-names-live.ts'
import { encodeCache, install, leaderAura, sampleContent } from '../observation/champions/test-cache-file.ts'
import { openLiveArena } from './live-arena.ts'
import { SessionFiles } from './session-files.ts'
import { emptyRecord } from './session-record.ts'

test('the history holds the newest matches of each account, or says why it cannot be read', t => {
  const profile = mkdtempSync(join(tmpdir(), 'corva-live-arena-'))
  t.after(() => rmSync(profile, { recursive: true }))
  const durablePath = (name: string) => join(profile, name)
  const { getLiveArenaHistory } = openLiveArena({ durablePath, demo: false, seenTimeOf: () => 0 }).requests
  assert.deepEqual(getLiveArenaHistory(7), [])

  const folder = durablePath('live-arena-matches')
  const dayOf = (name: string) => {
    const matches = Array.from({ length: 30 }, (_, index) => `${name} ${index}`)
    return { fights: 30, losses: 0, tokens: 30, matches }
  }
  const days = { '2026-01-01': dayOf('first'), '2026-01-02': dayOf('second') }
  new SessionFiles(folder).save(7, { ...emptyRecord(7), days })
  const history = getLiveArenaHistory(7)
  assert.equal(history.length, 50)
  assert.deepEqual(history[0], { matchId: 'second 29', dayKey: '2026-01-02', outcome: null, observedAt: null })
  assert.equal(history.at(-1)?.matchId, 'first 10')

  writeFileSync(join(folder, readdirSync(folder)[0] as string), '{}')
  assert.throws(() => getLiveArenaHistory(7), { message: 'Invalid account record' })
  assert.throws(() => getLiveArenaHistory(1.5), { message: 'Invalid Live Arena account ID.' })
})

test('sample data has no journal', () => {
  const arena = openLiveArena({
    durablePath: () => assert.fail('a folder was opened'),
    demo: true,
    seenTimeOf: () => 0,
  })
  assert.equal(arena.runtime, null)
  assert.deepEqual(arena.requests.getLiveArenaHistory(7), [])
})

test('the pick with the best speed aura leads, by what the installed game says', async () => {
  const { act, account, world, readEnvelope } = playGame(Date.UTC(2026, 10, 25, 9), { [resource.liveToken]: 1 })
  world.scenario = { ...world.scenario, stepMs: 1 }
  const content = sampleContent()
  // The weaker the champion, the better it leads: the strongest are picked first.
  for (const [rank, { TypeId }] of fighters(account().champions).entries())
    content.heroes.push({ i: TypeId, g: 6, ls: [leaderAura(4, rank + 1, 3)] })
  install(world.folder, '11.2.0', encodeCache(content))
  const catalog = championCatalog({ root: world.folder, diskCache: join(world.folder, 'catalog.json') })
  const { runtime } = openLiveArena({
    durablePath: name => join(world.folder, name),
    demo: false,
    seenTimeOf: () => world.now,
    championCatalog: catalog,
  })
  const { liveArena } = account()
  while (liveArena.match?.phase !== 'battle') {
    const { liveArenaAction } =
      runtime?.evaluate(readEnvelope(), { ...liveArenaDefaults, enabled: true }, world.now, { dispatch: true }) ?? {}
    if (liveArenaAction) await act('live-arena-match', { liveArenaAction })
    // A draft takes a minute.
    await catalog()
    world.now += 1000
  }
  const { OurBannedSlot, OurLeaderSlot } = liveArena.match.slots
  assert.equal(OurLeaderSlot, OurBannedSlot === 4 ? 3 : 4)
})
