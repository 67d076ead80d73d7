/*
 * Plays Live Arena against the simulated game. The long tests run a loop: read the envelope, let
 * the core evaluate it, act out the step it asks for, and move the clock on by a second. They go
 * on until no match, reward or token is left, then compare the battles fought with the matches in
 * the core's history. Two of them also restart the core over the same folder, or give it a wrong
 * clock. The short tests send steps by hand to check late effects and a late pick.
 */
import assert from 'node:assert/strict'
import { join } from 'node:path'
import { test } from 'node:test'
import { openLiveArena } from '../../app/core/live-arena/live-arena.ts'
import { DailyLiveArenaWins } from '../../app/core/settings/history/daily-live-arena-wins.ts'
import type { LiveArenaStep, LiveArenaStepName } from '../../app/shared/live-arena-step.ts'
import { resource } from '../../app/shared/resources.ts'
import { liveArenaDefaults } from '../../app/shared/settings/live-arena.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS, stamp } from '../../app/shared/time.ts'
import { ACCOUNT, playGame } from './test-play.ts'

/** A Wednesday in an open ranked window, on which a quest asks for a win. */
const OPEN = Date.UTC(2026, 10, 25, 9)

/**
 * By default a step aims at no match, with an empty matchId and revision -1; steps that need a
 * match or champions say so in aim.
 */
function step(name: LiveArenaStepName, aim: Partial<LiveArenaStep> = {}): LiveArenaStep {
  return { step: name, matchId: '', revision: -1, tokens: 5, championIds: [], ...aim }
}

/**
 * Refills from the inbox would add tokens, and with them battles, to the counts expected below.
 */
const policy = { ...liveArenaDefaults, enabled: true, useExpiringInboxRefills: false }

test('the core plays ranked matches to their results, a token each, until the tokens are spent', async () => {
  const { act, account, world, readEnvelope } = playGame(OPEN, { [resource.liveToken]: 5 })
  world.scenario = { ...world.scenario, stepMs: 1 }
  const { runtime, requests } = openLiveArena({
    durablePath: name => join(world.folder, name),
    demo: false,
    seenTimeOf: () => world.now,
  })
  const done: string[] = []
  const { liveArena, stock } = account()
  const wins = new DailyLiveArenaWins({ dailyWins: () => null, saveDailyWins: () => {} })
  let counted = null
  // Tokens alone would end the loop too soon: the last one is gone while its match still runs, and
  // a reward may bring new ones.
  while (liveArena.match || liveArena.rewards.length > 0 || stock.amount(resource.liveToken) > 0) {
    const shown = readEnvelope()
    // The win counter looks before the step is played, since a finish step takes the result off
    // the account.
    counted = wins.observe(shown, 'session')
    const task = runtime?.evaluate(shown, policy, world.now, { dispatch: true })
    // In many rounds there may be nothing to do; the clock moves on all the same, so that the game
    // can.
    if (task?.liveArenaAction) {
      const { exit, error } = await act('live-arena-match', { liveArenaAction: task.liveArenaAction })
      assert.equal(exit, 0, `${task.targetKey}: ${error?.message}`)
      done.push(task.liveArenaAction.step)
    }
    world.now += 1000
  }
  // The fifth battle earned five tokens more.
  assert.deepEqual([liveArena.battles, requests.getLiveArenaHistory(ACCOUNT).length], [10, 10])
  assert.equal(counted?.wins, liveArena.victories)
  // Ten matches need the invitation just once: win-streak-check sets dontShowAgain, and after that
  // find-opponent searches directly.
  const once = ['open', 'win-streak-check', 'win-streak-cancel', 'close-chest']
  assert.deepEqual(
    once.map(name => done.filter(one => one === name).length),
    [1, 1, 1, 1],
  )
  const win = account().quests.find(({ PrototypeId }) => PrototypeId === 5369002)
  assert.equal(win?.StateId, 30)
})

for (const [off, tokens] of [
  [1000, 2],
  [10 * MINUTE_MS, 1],
] as const)
  test(`a core that ends for ${off / 1000} s before and after every step takes none twice and counts every match`, async () => {
    const { act, account, world, readEnvelope } = playGame(OPEN, { [resource.liveToken]: tokens })
    world.scenario = { ...world.scenario, stepMs: 1 }
    // Every start opens a new core over the same folder, so what the last one knew survives only
    // as far as it was written there.
    const start = () =>
      openLiveArena({ durablePath: name => join(world.folder, name), demo: false, seenTimeOf: () => world.now })
    let core = start()
    const { liveArena, stock } = account()
    const reserved = new Set<string>()
    while (liveArena.match || liveArena.rewards.length > 0 || stock.amount(resource.liveToken) > 0) {
      const { liveArenaAction, targetKey = '' } =
        core.runtime?.evaluate(readEnvelope(), policy, world.now, { dispatch: true }) ?? {}
      if (liveArenaAction) {
        // A step is not played when its key first comes up: the key is noted, the clock jumps and
        // a new core starts. Only when the new core asks for the same key again is it played, and
        // then the core is replaced once more. With off at 1000 the second request can come two
        // seconds after the first, one from the jump and one from the loop.
        if (reserved.has(targetKey)) {
          const { exit, error } = await act('live-arena-match', { liveArenaAction })
          assert.equal(exit, 0, `${targetKey}: ${error?.message}`)
        }
        reserved.add(targetKey)
        world.now += off
        core = start()
        core.runtime?.resetHolds(readEnvelope(), { force: true })
      }
      world.now += 1000
      // Three hours of game time are the limit, so a core that no longer gets ahead fails the test
      // with its last key instead of looping forever.
      assert.ok(world.now < OPEN + 180 * MINUTE_MS, targetKey)
    }
    // One battle for each token shows that no search was paid for twice, and the equal history
    // that no match was lost or counted double.
    assert.deepEqual([liveArena.battles, core.requests.getLiveArenaHistory(ACCOUNT).length], [tokens, tokens])
  })

/** By how much the machine's clock is ahead, sample by sample. */
const clocks: [what: string, ahead: (sample: number) => number][] = [
  ['goes back by an hour every five seconds', sample => -Math.floor(sample / 5) * HOUR_MS],
  ['is an hour ahead with every third sample', sample => (sample % 3 === 2 ? HOUR_MS : 0)],
  ['is a day ahead for a minute and a half', sample => (sample > 10 && sample < 100 ? DAY_MS : 0)],
]
// A sample is one second of game time. At sample 12 the first clock is two hours behind, as
// floor(12 / 5) is 2; the second is ahead at samples 2, 5, 8 and so on; the third at samples 11 to
// 99.
for (const [what, ahead] of clocks)
  test(`every match is played and counted though the clock ${what}, and the core ends now and then`, async () => {
    const { act, account, world, readEnvelope } = playGame(OPEN, { [resource.liveToken]: 3 })
    world.scenario = { ...world.scenario, stepMs: 1 }
    const durablePath = (name: string) => join(world.folder, name)
    const start = () => openLiveArena({ durablePath, demo: false, seenTimeOf: () => world.now })
    let core = start()
    const { liveArena, stock } = account()
    const isPlaying = () => liveArena.match || liveArena.rewards.length > 0 || stock.amount(resource.liveToken) > 0
    for (let sample = 1; isPlaying(); sample++) {
      // The wrong time goes both into the envelope and to evaluate, so the two agree with each
      // other. The game and seenTimeOf keep to world.now.
      const now = world.now + ahead(sample)
      const shown = { ...readEnvelope(), captured_utc: stamp(now) }
      // The first restart, at sample 65, falls within the stretch in which the third clock is a
      // day ahead.
      if (sample % 65 === 0) {
        core = start()
        core.runtime?.resetHolds(shown, { force: true })
      }
      const { liveArenaAction, cause } = core.runtime?.evaluate(shown, policy, now, { dispatch: true }) ?? {}
      if (liveArenaAction) {
        const { exit, error } = await act('live-arena-match', { liveArenaAction })
        assert.equal(exit, 0, `${cause}: ${error?.message}`)
      }
      world.now += 1000
      assert.ok(sample < 1000, cause ?? '')
    }
    assert.deepEqual([liveArena.battles, core.requests.getLiveArenaHistory(ACCOUNT).length], [3, 3])
  })

test('a search shows late when that is asked for, and no other step does', async () => {
  const { act, account, world, readEnvelope, endFaults } = playGame(OPEN, { [resource.liveToken]: 5 })
  // Without this, find-opponent would open the invitation instead of starting a search.
  account().liveArena.invitation.dontShowAgain = true
  world.scenario = {
    ...world.scenario,
    stepMs: 1,
    faults: { slow: { step: 'find-opponent', effect: 'late', effectAfterMs: HOUR_MS } },
  }
  const isSearching = () => readEnvelope().state.Arena?.LiveMatch?.MatchmakingInProgress
  await act('live-arena-match', { liveArenaAction: step('open') })
  assert.ok(readEnvelope().state.Arena?.LiveLobby)
  await act('live-arena-match', { liveArenaAction: step('find-opponent') })
  // The step was played on a copy of the account, so the envelope shows no search until the fault
  // ends.
  assert.equal(isSearching(), false)
  await endFaults()
  assert.equal(isSearching(), true)
})

test('an invitation that is late to close leaves the lobby open', async () => {
  const { act, world, client, endFaults } = playGame(OPEN, { [resource.liveToken]: 5 })
  const faults = { slow: { step: 'win-streak-cancel', effect: 'late', effectAfterMs: HOUR_MS } } as const
  world.scenario = { ...world.scenario, stepMs: 1, faults }
  for (const name of ['open', 'find-opponent', 'win-streak-cancel'] as const)
    await act('live-arena-match', { liveArenaAction: step(name) })
  // The lobby and the invitation are both still open, as the cancel is being held back.
  assert.equal(client().screens.length, 2)
  await endFaults()
  assert.deepEqual(client().screens, ['LiveArenaDialogContext'])
})

test('a step that comes too late changes nothing', async () => {
  const { act, account, world, readEnvelope } = playGame(OPEN, { [resource.liveToken]: 5 })
  account().liveArena.invitation.dontShowAgain = true
  await act('live-arena-match', { liveArenaAction: step('open') })
  await act('live-arena-match', { liveArenaAction: step('find-opponent') })
  const readDraft = () => {
    world.now += 1000
    return readEnvelope().state.Arena?.LiveMatch?.Draft
  }
  let draft = readDraft()
  while (!draft?.OurTurn) draft = readDraft()
  // Our first turn takes one champion if we started and two if not. The number is right, so that
  // only the delay can be the reason for the refusal.
  const championIds = (draft.Candidates ?? []).slice(0, draft.WeStarted ? 1 : 2).map(({ InstanceId }) => InstanceId)
  const pick = step('pick', { matchId: draft.MatchId, revision: draft.Revision ?? 0, championIds })
  // After this wait the match no longer stands where the pick was aimed, and matchOf refuses it.
  world.now += 31_000
  const { exit, error } = await act('live-arena-match', { liveArenaAction: pick })
  assert.deepEqual([exit, error.code], [3, 'LIVE_ARENA_MOVED_ON'])
})
