import type { AccountIdentity } from '../../app/shared/observation.ts'
import type { WindowlessCore } from '../support/windowless-core.ts'

export type Settings = Awaited<ReturnType<typeof readSettings>>

/** All that is saved for an account. */
export async function readSettings(core: WindowlessCore, identity: AccountIdentity) {
  const { accountId } = identity
  return {
    runOrder: await core.ask('getRunOrder', accountId),
    daily: await core.ask('getDailyPolicy', identity),
    classicArena: await core.ask('getClassicArenaSettings', accountId),
    tagArena: await core.ask('getTagArenaSettings', accountId),
    liveArena: await core.ask('getLiveArenaSettings', accountId),
    demonLord: await core.ask('getDemonLordPolicy', accountId),
    doomTower: await core.ask('getDoomTowerPolicy', accountId),
    ironTwins: await core.ask('getIronTwinsSettings', accountId),
    grimForest: await core.ask('getGrimForestPolicy', accountId),
    cursedCity: await core.ask('getCursedCitySettings', accountId),
    factionWars: await core.ask('getFactionWarsSettings', accountId),
    dungeons: await core.ask('getDungeonReplaySettings', accountId),
    forge: await core.ask('getForgeSettings', accountId),
    shopRewards: await core.ask('getRewardCollectionSettings', accountId),
    gemMine: await core.ask('getGemMineSettings', accountId),
    classicWeekly: await core.ask('getArenaWeeklySettings', accountId, 'classic'),
    tagWeekly: await core.ask('getArenaWeeklySettings', accountId, 'tag'),
    questRewards: await core.ask('getQuestRewardsSettings', accountId),
  }
}
