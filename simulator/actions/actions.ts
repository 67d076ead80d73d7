import type { ActionName, ActionResults } from '../../app/shared/actions.ts'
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
import type { Run } from './run.ts'
import { returnToBastion } from './screens.ts'
import { buyShards, sellNewGear } from './trade.ts'

/** Plays one action to its end. What it returns is its result, for those actions that report one. */
export type Action<A extends ActionName = ActionName> = (
  run: Run,
) => Promise<A extends keyof ActionResults ? ActionResults[A] : void>

/** What each action does in the game. */
export const actions: { [A in ActionName]?: Action<A> } = {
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

  'close-offers': returnToBastion,
  'return-bastion': returnToBastion,
}
