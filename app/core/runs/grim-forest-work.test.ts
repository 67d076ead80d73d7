import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { SnapshotState } from '../../shared/snapshot/snapshot.ts'
import { grimForestBastionReward, grimForestForeground, grimForestNonEnergyWork } from './grim-forest-work.ts'

const bastion = ['VillageContext', 'VillageHUDContext']
const map = ['FoggyForestMapContext', 'FoggyForestHUDContext']
const chest = 'GachaChestOverlayContext'
const altar = 'FoggyForestAltarRewardOverlayContext'
const finish = 'BattleFinishFoggyForestDialogContext'
const levelUp = 'FoggyForestLevelUpOverlayContext'

interface Screen {
  views: string[]
  chestType?: number
  quest?: Partial<{ CategoryId: number; StateId: number; PrizeGiven: boolean }>
  balance?: number
}

function stateOf({ views, chestType = 60, quest, balance }: Screen): SnapshotState {
  const rows = views.map((ContextClass, Key) => ({
    Key,
    State: 1,
    Visibility: 1,
    ContextClass,
    GrimForestChestRewardType: ContextClass === chest ? chestType : null,
  }))
  const quests = quest ? [{ QuestId: 5, PrototypeId: 6, CategoryId: 27, StateId: 30, PrizeGiven: false, ...quest }] : []
  const ResourceBalances = balance === undefined ? [] : [{ ResourceTypeId: 10201, Name: null, Amount: balance }]
  return {
    Views: rows,
    ViewsError: null,
    QuestsError: null,
    Quests: { TotalCount: quests.length, Quests: quests },
    Account: { ResourceBalances },
  } as unknown as SnapshotState
}

const works: [what: string, screen: Screen, work: string | null][] = [
  ['a finished battle counts before a level-up', { views: [...map, finish, levelUp] }, 'battle result'],
  ['a level-up needs the map', { views: [levelUp] }, null],
  ['on the map any chest is a reward', { views: [...map, chest] }, 'reward'],
  ['over the Bastion only a chest of the forest is', { views: [...bastion, chest] }, null],
  ['a chest of the forest over the Bastion', { views: [...bastion, chest], chestType: 62 }, 'reward'],
  ['a quest that is done, seen from the Bastion', { views: bastion, quest: {} }, 'quest reward'],
  ['a quest whose prize was given', { views: bastion, quest: { PrizeGiven: true } }, null],
  ['an open shop without the map', { views: ['FoggyForestShopDialogContext'] }, 'Vendor'],
  ['a balance for the Vendor', { views: map, balance: 1 }, 'Vendor'],
  ['an empty balance', { views: map, balance: 0 }, null],
]

for (const [what, screen, work] of works)
  test(`${what}: ${work}`, () => assert.equal(grimForestNonEnergyWork(stateOf(screen)), work))

test('a reward over the Bastion is certain only when it is the only one', () => {
  assert.equal(grimForestForeground(stateOf({ views: [...bastion, altar] }))?.ContextClass, altar)
  assert.equal(grimForestBastionReward(stateOf({ views: [...bastion, altar, chest], chestType: 62 })), null)
  assert.equal(grimForestBastionReward(stateOf({ views: [...bastion, 'VillageContext', altar] })), null)
  assert.equal(grimForestBastionReward(stateOf({ views: [...bastion, ...map, altar] })), null)
})

test('a screen that is not in front says nothing', () => {
  const state = stateOf({ views: map })
  const hidden = { ...state, Views: state.Views?.map(view => ({ ...view, Visibility: 0 })) ?? null }
  assert.equal(grimForestForeground(hidden), null)
})
