import type { ActionName, ActionResults } from '../../app/shared/actions.ts'
import { farmClassicArena, farmTagArena } from './arena-fights.ts'
import { collectBattles, playCampaign, raidFortress } from './background-battles.ts'
import { fightDemonLord, visitDemonLord } from './demon-lord-runs.ts'
import { climb, enterSecretRoom, reconcileTower, repeatBoss } from './doom-tower-runs.ts'
import { craft } from './forge-crafts.ts'
import { stepInForest } from './grim-forest-steps.ts'
import { stepInLiveArena } from './live-arena-steps.ts'
import { applyGlyph, ascendGear, summonChampions, upgradeArtifacts, upgradeInTavern } from './quest-work.ts'
import {
  claimQuest,
  claimQuests,
  collectGemMine,
  collectLoyalty,
  collectPlaytime,
  collectShopRewards,
  collectWeekly,
} from './rewards.ts'
import { NothingDone, type Run } from './run.ts'
import { returnToBastion } from './screens.ts'
import { advanceInCity, fightInCrypts, replayDungeon } from './stage-battles.ts'
import { buyShards, sellNewGear } from './trade.ts'

/** Plays one action to its end. A pickup reports the end of the campaign battles that it collects. */
type Action<A extends ActionName> = A extends keyof ActionResults
  ? Reporting<A>
  : A extends 'multibattle-rewards' | 'iron-twins-finish'
    ? Reporting<'campaign-daily'>
    : (run: Run) => Promise<void>

/** Where nothing was fought or bought, there may be nothing to report. */
type Reporting<A extends keyof ActionResults> = (run: Run) => Promise<ActionResults[A] | undefined>

/** What each action does in the game. */
export const actions: { [A in ActionName]: Action<A> } = {
  'campaign-daily': playCampaign,
  'iron-twins': raidFortress,
  'iron-twins-finish': collectBattles,
  'multibattle-rewards': collectBattles,

  'doom-tower-block': climb,
  'doom-tower-progression': climb,
  'doom-tower-secret-room': enterSecretRoom,
  'doom-tower-silver': repeatBoss,
  'doom-tower-reconcile': reconcileTower,

  'demon-lord-daily': visitDemonLord,
  'demon-lord-fight': fightDemonLord,

  'classic-arena-farm': farmClassicArena,
  'tag-arena-farm': farmTagArena,
  'live-arena-match': stepInLiveArena,

  'grim-forest-daily': stepInForest,
  'cursed-city-daily': advanceInCity,
  'faction-wars-daily': fightInCrypts,
  'dungeon-replay': replayDungeon,
  'forge-craft': craft,

  'tavern-upgrade': upgradeInTavern,
  'artifact-upgrade': upgradeArtifacts,
  'summon-champions': summonChampions,
  'gear-ascension': ascendGear,
  'glyph-apply': applyGlyph,

  'market-shards': buyShards,
  'post-fight-gear-sell': sellNewGear,

  'quest-claim': claimQuest,
  'quest-claim-all': claimQuests,
  'loyalty-reward': collectLoyalty,
  'shop-rewards': collectShopRewards,
  'playtime-rewards': collectPlaytime,
  'gem-mine': collectGemMine,
  'classic-arena-weekly': collectWeekly('classic'),
  'tag-arena-weekly': collectWeekly('tag'),

  'weekly-clan-boss': refuseClanBoss,

  'close-offers': returnToBastion,
  'return-bastion': returnToBastion,
}

/** Nobody has taught the engine Hydra and Chimera. */
async function refuseClanBoss(): Promise<void> {
  throw new NothingDone('WEEKLY_CLAN_BOSS_DISABLED', 'Hydra and Chimera are fought by hand.')
}
