import { demoSnapshot } from '../demo-fixtures.ts'
import { type Case, check, midnight, noon } from './cases.ts'

check('helper key', [
  [null, { 'Account.RslHelperAccountKey': null }],
  [null, { 'Account.RslHelperAccountKey': 'um1' }],
  ...['um', 'UM1', 'um1a1', `um${'1'.repeat(33)}`, 'um1\n'].map(
    (key): Case => ['invalid RSL Helper account key', { 'Account.RslHelperAccountKey': key }],
  ),
])

const factions = 'Account.FactionWars'
const unknownFactions = { DayUtc: null, ValidUntilUtc: null, OpenKeyResourceTypeIds: null }
check('Faction Wars', [
  [null, { [`${factions}.ValidUntilUtc`]: '2026-11-14T02:00:00+02:00' }],
  ['invalid Faction Wars availability', { [`${factions}.ValidUntilUtc`]: '2026-11-14T00:00:00.001Z' }],
  ['invalid Faction Wars availability', { [`${factions}.ValidUntilUtc`]: midnight }],
  [
    'invalid Faction Wars availability',
    { [`${factions}.DayUtc`]: '2026-02-30', [`${factions}.ValidUntilUtc`]: '2026-03-02T12:00:00Z' },
  ],
  [null, { [`${factions}.OpenKeyResourceTypeIds`]: [] }],
  ['invalid or duplicate Faction Wars crypt', { [`${factions}.OpenKeyResourceTypeIds`]: [501, 501] }],
  ['invalid or duplicate Faction Wars crypt', { [`${factions}.OpenKeyResourceTypeIds`]: [500] }],
  [null, { [factions]: { ...unknownFactions, Error: 'unread' } }],
  ['unknown Faction Wars availability must carry only an error', { [factions]: { ...unknownFactions, Error: '' } }],
  [
    'unknown Faction Wars availability must carry only an error',
    { [`${factions}.Error`]: 'unread', 'action_gate.status': '' },
  ],
])

const lord = 'Account.DemonLord'
const unknownLord = {
  StartTimeUtc: null,
  NextRefreshTimeUtc: null,
  BossPeriodTimeUtc: null,
  NextKeyAtUtc: null,
  PendingChestDifficultyCount: null,
  MaxUnlockedId: null,
  MaxBossKeys: null,
  Difficulties: [],
  Error: 'unread',
}
check('Demon Lord', [
  [null, { [`${lord}.MaxUnlockedId`]: 6, [`${lord}.StartTimeUtc`]: '2026-11-13T12:00:00+02:00' }],
  ['Demon Lord read without a period start or max unlocked difficulty', { [`${lord}.MaxUnlockedId`]: 7 }],
  [
    'Demon Lord read without a period start or max unlocked difficulty',
    { [`${lord}.StartTimeUtc`]: '2026-11-31T10:00:00Z' },
  ],
  ['Demon Lord read without a plausible key regeneration cap', { [`${lord}.MaxBossKeys`]: null }],
  [null, { [`${lord}.NextKeyAtUtc`]: midnight }],
  [
    'Demon Lord NextKeyAtUtc must be a UTC deadline with a positive regeneration cap',
    { [`${lord}.NextKeyAtUtc`]: midnight, [`${lord}.MaxBossKeys`]: 0 },
  ],
  [
    'Demon Lord NextKeyAtUtc must be a UTC deadline with a positive regeneration cap',
    { [`${lord}.NextKeyAtUtc`]: '2026-11-13T12:00:00+02:00' },
  ],
  ['Demon Lord pending chest difficulty count is outside 0..6', { [`${lord}.PendingChestDifficultyCount`]: 7 }],
  [
    'Demon Lord NextRefreshTimeUtc is not a date',
    { [`${lord}.NextRefreshTimeUtc`]: 'soon', [`${lord}.BossPeriodTimeUtc`]: '' },
  ],
  ['Demon Lord BossPeriodTimeUtc is not a date', { [`${lord}.BossPeriodTimeUtc`]: '' }],
  ['invalid or duplicate Demon Lord difficulty row', { [`${lord}.Difficulties.1.DifficultyId`]: 4 }],
  ['invalid or duplicate Demon Lord difficulty row', { [`${lord}.Difficulties.1.DifficultyId`]: 6 }],
  [
    'negative Demon Lord damage or revision',
    { [`${lord}.Difficulties.0.Revision`]: -1, [`${lord}.Difficulties.1.DifficultyId`]: 6 },
  ],
  ['invalid Demon Lord attack record', { [`${lord}.Difficulties.0.OwnAttack.SpentKeys`]: -1 }],
  ['invalid or duplicate Demon Lord chest range', { [`${lord}.Difficulties.1.Chests.1.RangeId`]: 4 }],
  ['negative Demon Lord chest minimum damage', { [`${lord}.Difficulties.1.Chests.1.MinDamage`]: -1 }],
  [null, { [lord]: unknownLord }],
  ['unknown Demon Lord availability must carry only an error', { [lord]: { ...unknownLord, MaxBossKeys: 0 } }],
  ['unknown Demon Lord availability must carry only an error', { [lord]: { ...unknownLord, Error: '' } }],
])

const tower = 'Account.DoomTower'
const hard = `${tower}.Difficulties.1`
const towerFloors = (count: number) =>
  Array.from({ length: count }, (_, index) => ({
    StageId: index + 1,
    Floor: Math.min(index + 1, 120),
    HasBoss: true,
    BossTypeId: null,
    Passed: null,
    PassedAtUtc: null,
  }))
const unknownTower = {
  ...Object.fromEntries(
    Object.keys(demoSnapshot(101, 0).snapshot.state.Account?.DoomTower ?? {}).map(name => [name, null]),
  ),
  Difficulties: [],
  Limitations: [],
  Error: 'unread',
}
check('Doom Tower', [
  [null, { [`${tower}.StaticRotationId`]: null, [`${tower}.FeatureStatusId`]: null }],
  [
    'Doom Tower FeatureStatusId 1 is outside its admitted range',
    { [`${tower}.FeatureStatusId`]: 1, [`${tower}.UnlockLevel`]: -1 },
  ],
  ['Doom Tower RegionTypeId 700 is outside its admitted range', { [`${tower}.RegionTypeId`]: 700 }],
  ['Doom Tower rotation timestamp is not a date', { [`${tower}.UserRotationLastUpdateUtc`]: '2026-02-30T00:00:00Z' }],
  ['a successful Doom Tower read carries its named limitation sentences', { [`${tower}.Limitations`]: [] }],
  ['invalid or duplicate Doom Tower difficulty row', { [`${hard}.DifficultyId`]: 1 }],
  ['Doom Tower stage indicator stage and floor must publish together', { [`${hard}.StageIndicatorFloor`]: null }],
  ['Doom Tower rotation start is not a date', { [`${hard}.RotationStartUtc`]: '' }],
  [null, { [`${hard}.Floors`]: towerFloors(120) }],
  ['Doom Tower stage rows exceed the 120 floors + 12 chambers layout', { [`${hard}.Floors`]: towerFloors(121) }],
  ['invalid or duplicate Doom Tower floor row', { [`${hard}.Floors.1.StageId`]: 7032005 }],
  ['Doom Tower pass timestamp is not a date', { [`${hard}.Floors.0.PassedAtUtc`]: 'then' }],
  ['a non-boss Doom Tower floor publishes no BossTypeId', { [`${hard}.Floors.0.BossTypeId`]: 22500 }],
  [
    'Doom Tower BossTypeId 21999 is outside the boss hero-type range 22000..22999',
    { [`${hard}.Floors.2.BossTypeId`]: 21999 },
  ],
  ['invalid or duplicate Doom Tower chamber row', { [`${hard}.Rooms.0.StageId`]: 7032005 }],
  [null, { [`${hard}.Rooms.0.StageId`]: 7031005 }],
  ['Doom Tower completion timestamp is not a date', { [`${hard}.Rooms.0.CompletedAtUtc`]: '' }],
  ['Doom Tower background state is outside the admitted enum 0..5', { [`${tower}.Background.StateId`]: 6 }],
  [null, { [tower]: { ...unknownTower, KeyGrantPeriodUtc: midnight } }],
  [
    'unknown Doom Tower availability must carry only an error',
    { [tower]: { ...unknownTower, Limitations: ['A: b.'] } },
  ],
  ['unknown Doom Tower availability must carry only an error', { [tower]: { ...unknownTower, AutoClimbMode: false } }],
])

const inbox = 'Account.ArenaInbox'
check('arena inbox', [
  [null, { [`${inbox}.Items`]: [] }],
  [null, { [`${inbox}.Items.0.ExpiresUtc`]: '2026-11-13T12:00:00.0000001Z' }],
  ['invalid or duplicate ArenaInbox item', { [`${inbox}.Items.0.ExpiresUtc`]: '2026-11-13T12:00:00Z' }],
  ['invalid or duplicate ArenaInbox item', { [`${inbox}.Items.3.ItemId`]: 1 }],
  ['invalid or duplicate ArenaInbox item', { [`${inbox}.Items.3.Tokens`]: 6 }],
  [null, { [inbox]: { AsOfUtc: null, Error: 'unread', Items: null } }],
  ['invalid ArenaInbox sample or error', { [inbox]: { AsOfUtc: null, Error: '  ', Items: null } }],
  ['invalid ArenaInbox sample or error', { [`${inbox}.Error`]: 'unread' }],
])

const market = (refreshAfterMs: number) => ({
  'Account.MarketStock': {
    Revision: String(BigInt(noon - refreshAfterMs) * 10_000n + 621_355_968_000_000_000n),
    NextRefreshUtc: '2026-11-13T12:00:00Z',
  },
})
const balances = (count: number) => ({
  'Account.ResourceBalances': Array.from({ length: count }, (_, index) => ({
    ResourceTypeId: count - index,
    Name: null,
    Amount: null,
  })),
})
check('Market, playtime and balances', [
  [null, market(1000)],
  [null, market(86_400_000)],
  ['invalid Market refresh interval', market(999)],
  ['invalid Market refresh interval', market(86_400_001)],
  ['invalid Market refresh interval', { ...market(1000), 'Account.MarketStock.Revision': '621355967999999999' }],
  ['invalid Market refresh timer', { ...market(1000), 'Account.MarketStock.Revision': '0639000000000000000' }],
  [
    'invalid Market refresh timer',
    { ...market(1000), 'Account.MarketStock.NextRefreshUtc': '2026-11-13T12:00:00+00:00' },
  ],
  [null, { 'Account.PlaytimeRewards.Collected': 0, 'Account.PlaytimeRewards.Total': 0 }],
  ['invalid playtime reward progress', { 'Account.PlaytimeRewards.Total': 129 }],
  ['invalid playtime reward progress', { 'Account.PlaytimeRewards.Collected': 11 }],
  [null, balances(4282)],
  ['resource balance inventory exceeds bounds', balances(4283)],
  ['invalid or duplicate account resource balance', { 'Account.ResourceBalances.3.ResourceTypeId': 300 }],
  ['invalid or duplicate account resource balance', { 'Account.ResourceBalances.3.Amount': -1 }],
])
