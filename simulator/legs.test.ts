import assert from 'node:assert/strict'
import { test } from 'node:test'
import { defaultScenario } from './default-scenario.ts'
import { Game } from './game/game.ts'
import { legs } from './legs.ts'

const game = new Game(() => defaultScenario)

/** Asks a leg of every client for its own account. */
function askAll(leg: string, query: Record<string, string>, accountName = 'accountId') {
  return game.clients().map(client => {
    const asked = new URLSearchParams({ [accountName]: String(client.account?.id), ...query })
    // biome-ignore lint/suspicious/noExplicitAny: every leg has a body of its own.
    return legs[leg]?.(client, asked, game.now()) as any
  })
}

test('a picture is sent once; who names its key learns that it is still current', () => {
  const profiles = askAll('profile', {}, 'account')
  for (const [index, { selection, avatar, frame, champion }] of profiles.entries()) {
    assert.deepEqual([avatar.status, frame.status], ['image', selection.frameId === null ? 'absent' : 'image'])
    assert.equal(champion.status, selection.skinId === null ? 'image' : 'unavailable')
    const png = Buffer.from(avatar.png, 'base64')
    assert.equal(png.toString('latin1', 12, 16), 'IHDR')
    assert.equal(png.subarray(-8).toString('hex'), '49454e44ae426082')
    const again = askAll('profile', { avatar: avatar.key }, 'account')[index]
    assert.deepEqual(again.avatar, { status: 'cached', key: avatar.key, png: null })
  }
})

test('the glyph stock counts all 54 glyphs', () => {
  for (const { stock } of askAll('glyph-stock', {})) {
    assert.equal(Object.keys(stock).length, 54)
    assert.ok(Object.keys(stock).every(id => /^70[0-8][1-6]$/.test(id)))
  }
})

test('no leg answers for another account than the one that is logged in', () => {
  for (const leg of ['glyph-stock', 'grim-forest-status', 'cursed-city-status'])
    assert.throws(() => askAll(leg, { accountId: '1' }), /The client shows account \d+, not 1\./)
  assert.throws(() => askAll('profile', { account: '1' }, 'account'), /not 1\./)
})
