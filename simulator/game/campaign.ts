import { resource } from '../../app/shared/resources.ts'
import type { Account } from './account.ts'
import { battle, countDeed, daily, spend } from './deeds.ts'

/** The stage that the account can win in its sleep. */
export const CAMPAIGN_STAGE = 1_120_306
export const CAMPAIGN_ENERGY = 8

/** They take turns; won battles and beaten bosses count for the day's one alike. */
export const CAMPAIGN_QUESTS = [110102, 110103]
const CAMPAIGN = 1

/** False when there is not enough energy. */
export function winCampaignBattle(account: Account, now: number): boolean {
  if (!spend(account, resource.energy, CAMPAIGN_ENERGY, now)) return false
  account.stock.gain(resource.silver, account.chance.between(4000, 12_000), now)
  countDeed(account, battle(CAMPAIGN, true), 1, now)
  for (const quest of CAMPAIGN_QUESTS) countDeed(account, daily(quest), 1, now)
  return true
}
