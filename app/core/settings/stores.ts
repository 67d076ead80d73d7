import { CampaignTeamStore } from './campaign-team-store.ts'
import { ClassicArenaStore } from './classic-arena-store.ts'
import { CursedCityStore } from './cursed-city-store.ts'
import { DailyPolicyStore } from './daily-policy-store.ts'
import { DemonLordStore } from './demon-lord-store.ts'
import { DoomTowerStore } from './doom-tower-store.ts'
import { DungeonReplayStore } from './dungeon-replay-store.ts'
import { FactionWarsStore } from './faction-wars-store.ts'
import { ForgeStore } from './forge-store.ts'
import { GearSellStore } from './gear-sell-store.ts'
import { GrimForestStore } from './grim-forest-store.ts'
import { IronTwinsStore } from './iron-twins-store.ts'
import { LiveArenaStore } from './live-arena-store.ts'
import { PlaytimeRewardsStore } from './playtime-rewards-store.ts'
import { QuestRewardsStore } from './quest-rewards-store.ts'
import { AccountRewardSettingsStore } from './reward-settings-store.ts'
import { RunOrderStore } from './run-order-store.ts'
import { TagArenaStore } from './tag-arena-store.ts'

/** Every store of settings, each at the path that `durablePath` gives its name. */
export function openSettingsStores(durablePath: (name: string) => string) {
  return {
    classicArena: new ClassicArenaStore(durablePath('classic-arena')),
    shopRewards: new AccountRewardSettingsStore(durablePath('shop-rewards')),
    gemMine: new AccountRewardSettingsStore(durablePath('gem-mine')),
    classicArenaWeekly: new AccountRewardSettingsStore(durablePath('classic-arena-weekly')),
    tagArenaWeekly: new AccountRewardSettingsStore(durablePath('tag-arena-weekly')),
    questRewards: new QuestRewardsStore(durablePath('quest-rewards')),
    playtimeRewards: new PlaytimeRewardsStore(durablePath('playtime-rewards')),
    ironTwins: new IronTwinsStore(durablePath('iron-twins')),
    demonLord: new DemonLordStore(durablePath('demon-lord')),
    doomTower: new DoomTowerStore(durablePath('doom-tower')),
    tagArena: new TagArenaStore(durablePath('tag-arena')),
    liveArena: new LiveArenaStore(durablePath('live-arena')),
    grimForest: new GrimForestStore(durablePath('grim-forest')),
    cursedCity: new CursedCityStore(durablePath('cursed-city')),
    factionWars: new FactionWarsStore(durablePath('faction-wars')),
    dungeonReplay: new DungeonReplayStore(durablePath('dungeon-replay')),
    forge: new ForgeStore(durablePath('forge')),
    gearSell: new GearSellStore(durablePath('gear-sell')),
    dailyPolicy: new DailyPolicyStore(durablePath('daily-policy.sqlite')),
    campaignTeam: new CampaignTeamStore(durablePath('campaign-team')),
    runOrder: new RunOrderStore(durablePath('run-order')),
  }
}

export type SettingsStores = ReturnType<typeof openSettingsStores>
