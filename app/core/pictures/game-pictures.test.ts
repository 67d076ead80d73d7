/*
 * Runs AccountProfiles and HeroPortraits against one simulated game that starts once and is shared
 * by the tests, with new picture folders for each test. A test bends the game's answers through
 * `game.change`, or breaks the connection by setting the client's port to 1. It then compares what
 * the call returned, what lies on disk and which queries the game received. The log of queries
 * grows from test to test, so a test either counts from an earlier length or depends on its place
 * in the order.
 */
import assert from 'node:assert/strict'
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, afterEach, mock, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { paintPortrait } from '../../../simulator/pictures.ts'
import type { Departure } from '../../../simulator/scenario.ts'
import { observeTestGame } from '../settings/test-observed-game.ts'
import { AccountProfiles } from './account-profiles.ts'
import { HeroPortraits } from './hero-portraits.ts'

mock.method(console, 'log', () => {})

/**
 * Ten champions are enough here; the one client, process 7001 with account 70001, is the one that
 * the tests speak to.
 */
const observed = await observeTestGame({ champions: 10 })
const { game, bindings, client, identity, asked } = observed
await observed.observe()
/**
 * The port that works, kept because tests overwrite `client().port`.
 */
const { port } = client()
const folders: string[] = []

// Takes back what a test did to the shared game, or port 1 and bent answers would reach the next
// test. `splice(0)` empties the list while handing it out, so no folder is removed twice. Without
// `force`, `rmSync` throws for a folder that is gone.
afterEach(() => {
  client().port = port
  game.change({ clients: { 7001: { answers: null } } })
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true })
})
after(observed.stop)

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'corva-pictures-'))
  folders.push(folder)
  return folder
}

/** The keys that the last profile read named, by their slots. */
function namedKeys(): string[] {
  // Before the first read there is no last query, and the list is empty.
  const { query } = asked('profile').at(-1) ?? {}
  return [...new URLSearchParams(query).keys()].filter(name => name !== 'account')
}

test('a picture on disk is named to the game, and a damaged one is fetched again', async () => {
  const folder = newFolder()
  const profiles = new AccountProfiles({ bindings, folder })
  // Two calls at once must share one read: the same object comes back and the game is asked once,
  // naming no key because the folder is empty.
  const [profile, same] = await Promise.all([profiles.refresh(identity()), profiles.refresh(identity())])
  assert.equal(same, profile)
  assert.deepEqual([asked('profile').length, namedKeys()], [1, []])
  assert.match(profile.avatar ?? '', /^data:image\/png;base64,iVBOR/)

  const files = readdirSync(folder)
  const avatar = join(folder, '70001-avatar.json')
  // Putting a new file in place of the old one would change the inode, so an equal number shows
  // that the picture was left alone.
  const { ino } = statSync(avatar)
  assert.deepEqual(await profiles.refresh(identity()), profile)
  assert.equal(namedKeys().length, files.length)
  assert.equal(statSync(avatar).ino, ino, 'a picture that is still right is not written again')

  const stored = readFileSync(avatar, 'utf8')
  // Puts a digit before the id, so that 29 would become 129. The file is still JSON, but its
  // checksum no longer fits, so its key must not be named to the game.
  writeFileSync(avatar, stored.replace('"id":', '"id":1'))
  assert.deepEqual(await profiles.refresh(identity()), profile)
  assert.ok(!namedKeys().includes('avatar'))
  assert.equal(readFileSync(avatar, 'utf8'), stored)
})

test('a picture that the game cannot tell stays on disk; one that the account gave up goes', async () => {
  const folder = newFolder()
  const profiles = new AccountProfiles({ bindings, folder })
  await profiles.refresh(identity())
  const none = (status: string) => ({ status, key: null, png: null })
  // The order matters: the frame's file has to outlive `unavailable` so that `absent` has
  // something to remove. `absent` is accepted only together with a frame id of null.
  for (const [set, isKept] of [
    [{ frame: none('unavailable') }, true],
    [{ frame: none('absent'), 'selection.frameId': null }, false],
  ] as const) {
    game.change({ clients: { 7001: { answers: { profile: { set } } } } })
    assert.equal((await profiles.refresh(identity())).frame, null)
    assert.equal(readdirSync(folder).includes('70001-frame.json'), isKept)
  }
})

test('pictures that cannot be stored are shown all the same', async () => {
  const folder = newFolder()
  const shown = await new AccountProfiles({ bindings, folder }).refresh(identity())
  // The avatar's file stands where a folder should be, so reading and writing below it both fail.
  const blocked = join(folder, '70001-avatar.json', 'a file is no folder')
  assert.deepEqual(await new AccountProfiles({ bindings, folder: blocked }).refresh(identity()), shown)
})

test('a picture on disk is no answer when another one is selected', async () => {
  const profiles = new AccountProfiles({ bindings, folder: newFolder() })
  await profiles.refresh(identity())
  // The stored avatar has another id than 1,000,000, so a `cached` answer finds no fitting picture
  // and the whole report is refused.
  game.change({ clients: { 7001: { answers: { profile: { set: { 'selection.avatarId': 1_000_000 } } } } } })
  await assert.rejects(profiles.refresh(identity()), /invalid or stale/)
})

const tooWide = paintPortrait(1)
// A PNG's width stands at byte 16, and 513 is one more than a side may have. The header's checksum
// is now wrong too, but `isFramedPng` looks at no checksums, so the width alone decides.
tooWide.writeUInt32BE(513, 16)
/**
 * The key has the right form, so the refusal comes from the empty folder and not from the shape of
 * the report.
 */
const cached = { status: 'cached', key: 'a'.repeat(64), png: null }
const image = { status: 'image', key: 'a'.repeat(64), png: paintPortrait(1).toString('base64') }
/**
 * Each departure breaks one condition and leaves the rest of the answer as the game would send it.
 */
const reports: { name: string; departs: Departure }[] = [
  {
    name: 'without the avatar that every account has',
    departs: { set: { avatar: { ...cached, status: 'absent', key: null } } },
  },
  { name: 'that relies on a picture which is not stored', departs: { set: { avatar: cached } } },
  {
    name: 'with the picture of a champion in a skin',
    departs: { set: { 'selection.featuredHeroId': 6100, 'selection.skinId': 5, champion: image } },
  },
  { name: 'with a picture too wide', departs: { set: { 'avatar.png': tooWide.toString('base64') } } },
  { name: 'from half a minute ago', departs: { set: { capturedUtc: new Date(Date.now() - 30_000).toISOString() } } },
  { name: 'of another account', departs: { set: { 'selection.accountId': 70_002 } } },
  { name: 'of another process', departs: { set: { startedUtc: '2020-01-01T00:00:00Z' } } },
  { name: 'with a status of failure', departs: { status: 500 } },
]
for (const { name, departs } of reports) {
  test(`a profile ${name} is refused as a whole`, async () => {
    const folder = newFolder()
    game.change({ clients: { 7001: { answers: { profile: departs } } } })
    const message = 'ACCOUNT_PROFILE_UNAVAILABLE: invalid or stale profile.'
    await assert.rejects(new AccountProfiles({ bindings, folder }).refresh(identity()), { message })
    // Nothing may be stored before the whole report is accepted, not even its sound pictures.
    assert.deepEqual(readdirSync(folder), [])
  })
}

test('a profile is read once for each run of a client, and after a failure again in a minute', async () => {
  // To this clock, the game's first report is from the future.
  let now = Date.now() - 60_000
  const profiles = new AccountProfiles({ bindings, folder: newFolder(), now: () => now })
  const { mock: admissions } = mock.method(bindings, 'admit')
  // Tells whether `onLoad` began a read by watching for a new call of `admit`, as the read itself
  // goes on in the background.
  const startsRead = () => {
    const before = admissions.callCount()
    profiles.onLoad(client(), 70_001)
    return admissions.callCount() > before
  }
  assert.ok(startsRead())
  await assert.rejects(profiles.refresh(identity()))
  // One millisecond short of a minute nothing starts; at 60,000 it does, and by then this clock
  // has caught up with the time at which the test began.
  now += 59_999
  assert.ok(!startsRead())
  now += 1
  assert.ok(startsRead())
  await profiles.refresh(identity())
  // About eleven and a half days: a read that succeeded does not expire. Only the new port, which
  // counts as another run, starts one again.
  now += 1e9
  assert.ok(!startsRead())
  client().port = 1
  assert.ok(startsRead())
  await assert.rejects(profiles.refresh(identity()))
  admissions.restore()
})

test('an answer through an observer that moved is no profile', async () => {
  const folder = newFolder()
  // Not awaited yet, so that the port changes while the read is under way.
  const reading = new AccountProfiles({ bindings, folder }).refresh(identity())
  client().port = 1
  await assert.rejects(reading, { message: 'ACCOUNT_PROFILE_UNAVAILABLE: invalid or stale profile.' })
  assert.deepEqual(readdirSync(folder), [])
})

test('a newer read of an account takes the place of an older one', async () => {
  const profiles = new AccountProfiles({ bindings, folder: newFolder() })
  const older = profiles.refresh(identity())
  client().port = 1
  const newer = profiles.refresh(identity())
  // With the port back, the older read's client looks right again. Its rejection can then only
  // come from the newer read that replaced it.
  client().port = port
  await assert.rejects(newer, /ECONNREFUSED/)
  await assert.rejects(older, /invalid or stale/)
})

const portraitBatches = () =>
  asked('hero-portraits').map(line => new URLSearchParams(line.query).get('ids')?.split(','))

test('portraits come by families, from the game once and then from the folder, even without a client', async () => {
  const folder = newFolder()
  const portraits = new HeroPortraits({ bindings, folder })
  // The first three ids are of family 6100. The request keeps the order of the families, while an
  // object lists whole-number keys in ascending order, hence 20 first below.
  const shown = await portraits.load(identity(), [6102, 6100, 6106, 20])
  assert.deepEqual(Object.keys(shown), ['20', '6100'])
  assert.deepEqual(portraitBatches(), [['6100', '20']])
  const nobody = { pid: 1, sessionId: 'gone', accountId: 1 }
  const later = new HeroPortraits({ bindings, folder })
  assert.deepEqual(await later.load(nobody, [6101, 21]), shown)
  // Family 30 is not in the folder, so a client is needed, and this one is unknown.
  await assert.rejects(later.load(nobody, [6101, 30]), /CLIENT_UNKNOWN/)
  for (const ids of [[], [0], Array(257).fill(1)])
    await assert.rejects(later.load(nobody, ids), { message: 'Invalid hero portrait ID list.' })

  const file = join(folder, '6100.png')
  const whole = readFileSync(file)
  // One byte less damages the end of the PNG. A new instance has an empty memory and must notice
  // this in the file, then fetch and write it again.
  truncateSync(file, whole.length - 1)
  assert.deepEqual(await new HeroPortraits({ bindings, folder }).load(identity(), [6100, 20]), shown)
  assert.deepEqual(readFileSync(file), whole)
})

test('what the game cannot show now is left out', async () => {
  // Seventy families make two batches, of 64 and 6.
  const families = Array.from({ length: 70 }, (_, index) => (index + 1) * 10)
  const load = async (departs: Departure) => {
    game.change({ clients: { 7001: { answers: null } } })
    game.change({ clients: { 7001: { answers: { 'hero-portraits': departs } } } })
    return Object.keys(await new HeroPortraits({ bindings, folder: newFolder() }).load(identity(), families)).length
  }
  // One text begins like a PNG and stops there, the other is no text at all; 70 less these two
  // leaves 68.
  assert.equal(await load({ set: { 'portraits.10': 'iVBORw0KGgo=', 'portraits.20': 0 } }), 68)
  const before = portraitBatches().length
  assert.equal(await load({ status: 500 }), 0)
  // After a failed batch the next is still asked for, which makes two requests. A reply with a
  // foreign digest ends the load after one, which makes three.
  assert.equal(portraitBatches().length - before, 2)
  assert.equal(await load({ set: { digest: 'another' } }), 0)
  assert.equal(portraitBatches().length - before, 3)
  const moved = load({ afterMs: 1000 })
  // Waits until the game has received the request, so that the port changes between question and
  // answer.
  while (portraitBatches().length - before === 3) await wait(1)
  client().port = 1
  assert.equal(await moved, 0)
})

test('memory holds the portraits that were used last', async () => {
  const folder = newFolder()
  const portraits = new HeroPortraits({ bindings, folder })
  // One family more than memory holds. Using 10 again makes 20 the oldest, and 970 then pushes 20
  // out.
  const families = Array.from({ length: 97 }, (_, index) => (index + 1) * 10)
  await portraits.load(identity(), families.slice(0, 96))
  await portraits.load(identity(), [10])
  await portraits.load(identity(), families.slice(96))
  // Without the files only memory can spare a request, so 20 alone is asked for.
  rmSync(folder, { recursive: true })
  const before = portraitBatches().length
  await portraits.load(identity(), [10, 20])
  assert.deepEqual(portraitBatches().slice(before), [['20']])
})
