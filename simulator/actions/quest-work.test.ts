/*
 * Plays actions against a simulated account and checks what they leave behind: quest states,
 * stock, gems, printed lines and exit codes. Each test starts its own game with a fixed clock and,
 * where it matters, a fixed amount of silver. The object that account() returns is the live one,
 * so a test can set its brews, shards or glyphs before it acts. Most checks run an action more
 * than once, since the point is that nothing is paid or counted twice.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionName } from '../../app/shared/actions.ts'
import { resource } from '../../app/shared/resources.ts'
import { marketStock, SHARD_PRICES } from '../game/market.ts'
import type { EngineRequest } from './engine-request.ts'
import { playGame } from './test-play.ts'

/** A Thursday: its advanced quests ask for work at the gear. */
const NOW = Date.UTC(2026, 10, 26, 12)
const SILVER = 10_000_000

/**
 * The same action stands here twice: accessoryUpgrade alone makes it work for the advanced quest
 * instead of the daily one.
 */
const quests: [prototype: number, action: ActionName, facts: Partial<EngineRequest>][] = [
  [110000, 'summon-champions', {}],
  [110003, 'tavern-upgrade', {}],
  [110200, 'market-shards', {}],
  [110203, 'artifact-upgrade', {}],
  [5366002, 'artifact-upgrade', { accessoryUpgrade: true }],
  [5366004, 'gear-ascension', {}],
]

test('work for a quest finishes that quest, and its prize is taken once', async () => {
  const { act, account, read } = playGame(NOW, { [resource.silver]: SILVER })
  const questOf = (prototype: number) =>
    account().quests.find(quest => quest.PrototypeId === prototype) ?? assert.fail(String(prototype))
  for (const [prototype, action, facts] of quests) {
    assert.equal(questOf(prototype).StateId, 20, action)
    // Gear ascension finds its quest by this id, while the summoning, tavern and artifact work
    // look theirs up by prototype.
    const { exit, lines } = await act(action, { ...facts, questId: questOf(prototype).QuestId })
    assert.deepEqual([exit, questOf(prototype).StateId], [0, 30], `${action}: ${lines.join('\n')}`)
  }
  assert.ok(read().Silver < SILVER)

  const gems = read().Gems
  await act('quest-claim-all', { sections: ['daily'] })
  // Only the daily section is claimed, so the advanced quests finished above add no gems: the gain
  // is 20.
  assert.equal(read().Gems, gems + 4 * 5)
  await act('quest-claim-all', { sections: ['daily'] })
  assert.equal(read().Gems, gems + 4 * 5)
})

test('what an engine had bought in the Market before it was killed is paid once', async () => {
  const { act, account, world } = playGame(NOW, { [resource.silver]: SILVER })
  // One step of 20 ms fits before the engine dies at 30 ms; a second would end at 40.
  world.scenario = { ...world.scenario, stepMs: 20, faults: { early: { diesAfterMs: 30 } } }
  for (let times = 2; times > 0; times--) await act('market-shards')
  const { mystery, ancient } = marketStock(NOW)
  const price = mystery * SHARD_PRICES.mystery + ancient * SHARD_PRICES.ancient
  assert.equal(SILVER - account().stock.amount(resource.silver), price)
})

test('each glyph is credited, until none is left', async () => {
  const { act, account } = playGame(Date.UTC(2026, 10, 24, 12))
  const quest = account().quests.find(({ PrototypeId }) => PrototypeId === 5364003)
  // One glyph of each kind makes two credits, so the third attempt must be refused.
  account().glyphs = { 7001: 1, 7011: 1 }
  const apply = () =>
    act('glyph-apply', { questId: quest?.QuestId, glyphPolicy: { gearLevel: 0, materialIds: [7001, 7011] } })
  const states = []
  // The second word of the first line is the status, as in "glyph-apply: status=credited
  // quest=...".
  for (let times = 3; times > 0; times--) states.push((await apply()).lines[0]?.split(' ')[1])
  assert.deepEqual(states, ['status=credited', 'status=credited', 'status=refused'])
  assert.equal(quest?.Objectives[0]?.CountCollected, 2)
})

test('a quest whose means are missing stays open and says why', async () => {
  const { act, account } = playGame(NOW, { [resource.silver]: 0 })
  account().brews = 0
  account().shards.mystery = 0
  assert.equal((await act('tavern-upgrade')).result.state, 'no-brew')
  assert.equal((await act('artifact-upgrade')).result.state, 'no-silver')
  // Missing shards end the action with an error and exit code 3, whereas a missing brew or missing
  // silver is a state in an ordinary result.
  const { exit, error } = await act('summon-champions')
  assert.deepEqual([exit, error.code], [3, 'SUMMON_NO_SHARDS'])
})
