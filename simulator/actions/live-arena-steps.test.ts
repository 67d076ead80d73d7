import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { LiveArenaStep, LiveArenaStepName } from '../../app/shared/live-arena-step.ts'
import { resource } from '../../app/shared/resources.ts'
import type { SnapshotState } from '../../app/shared/snapshot/snapshot.ts'
import { SECOND } from '../game/clock.ts'
import { playGame } from './test-play.ts'

/** A Wednesday in an open ranked window, on which a quest asks for a win. */
const OPEN = Date.UTC(2026, 10, 25, 9)

function step(name: LiveArenaStepName, aim: Partial<LiveArenaStep> = {}): LiveArenaStep {
  return { step: name, matchId: '', revision: -1, tokens: 5, championIds: [], ...aim }
}

/** What a player would do next who sees nothing but the snapshot; null while there is only to wait. */
function nextStep({ Arena, Views }: SnapshotState): LiveArenaStep | null {
  const { LiveLobby: lobby, LiveMatch: match } = Arena ?? {}
  const shows = (screen: string) => Views?.some(({ ContextClass }) => ContextClass === screen)
  const {
    Draft: draft,
    Combat: combat,
    Finish: finish,
    FinishOverlay: overlay,
    WinStreakDontAskAgain: box,
  } = match ?? {}
  if (typeof box === 'boolean') return step(box ? 'win-streak-cancel' : 'win-streak-check')
  if (overlay) return step('finish-overlay', { matchId: overlay.MatchId ?? '', revision: overlay.ResultType })
  if (finish) return step('finish', { matchId: finish.SetupId })
  if (combat?.AutoEnabled === false)
    return step('enable-auto', { matchId: combat.MatchId, revision: combat.Revision ?? 0 })
  if (draft?.OurTurn) {
    const aim = { matchId: draft.MatchId, revision: draft.Revision ?? 0 }
    const ours = draft.OurHeroes.map(({ InstanceId }) => InstanceId)
    const single = ours.length === (draft.WeStarted ? 0 : 4)
    if (draft.Phase === 2) {
      const free = draft.Candidates?.map(({ InstanceId }) => InstanceId) ?? []
      return step('pick', { ...aim, championIds: free.slice(0, single ? 1 : 2) })
    }
    if (draft.Phase === 3) return step('ban', { ...aim, championIds: [draft.EnemyHeroes[0]?.InstanceId ?? 0] })
    return step('leader', { ...aim, championIds: [ours[draft.OurBannedSlot === 0 ? 1 : 0] ?? 0] })
  }
  if (shows('GachaChestOverlayContext')) return step('close-chest')
  const [reward] = lobby?.Rewards ?? []
  if (reward) return step('collect-reward', { matchId: reward.Kind, revision: reward.Id })
  if (lobby?.BattleButtonEnabled) return step('find-opponent')
  return shows('VillageContext') ? step('open') : null
}

test('matches are drafted, fought and paid with a token each, until the tokens are spent', async () => {
  const { act, account, readState, world } = playGame(OPEN, { [resource.liveToken]: 5 })
  world.scenario = { ...world.scenario, stepMs: 1 }
  const done: string[] = []
  const hasMore = ({ liveArena: { match, rewards }, stock } = account()) =>
    match !== null || rewards.length > 0 || stock.amount(resource.liveToken) > 0
  while (hasMore()) {
    const next = nextStep(readState())
    if (next) {
      const { exit, error } = await act('live-arena-match', { liveArenaAction: next })
      assert.equal(exit, 0, `${next.step}: ${error?.message}`)
      done.push(next.step)
    }
    world.now += SECOND
  }
  const { battles, victories } = account().liveArena
  // The fifth battle earns five tokens more.
  assert.deepEqual([battles, account().stock.amount(resource.liveToken)], [10, 0])
  assert.ok(victories > 0 && victories <= battles)
  const once = ['open', 'win-streak-check', 'win-streak-cancel', 'close-chest']
  assert.deepEqual(
    once.map(name => done.filter(one => one === name).length),
    [1, 1, 1, 1],
  )
  const win = account().quests.find(({ PrototypeId }) => PrototypeId === 5369002)
  assert.equal(win?.StateId, 30)
})

test('a step that comes too late changes nothing', async () => {
  const { act, account, readState, world } = playGame(OPEN, { [resource.liveToken]: 5 })
  account().liveArena.invitation.dontShowAgain = true
  await act('live-arena-match', { liveArenaAction: step('open') })
  await act('live-arena-match', { liveArenaAction: step('find-opponent') })
  let pick = nextStep(readState())
  while (pick?.step !== 'pick') {
    world.now += SECOND
    pick = nextStep(readState())
  }
  world.now += 31 * SECOND
  const { ours } = account().liveArena.match ?? {}
  const { exit, error } = await act('live-arena-match', { liveArenaAction: pick })
  assert.deepEqual([exit, error.code, ours?.length], [3, 'LIVE_ARENA_MOVED_ON', account().liveArena.match?.ours.length])
})
