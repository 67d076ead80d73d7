import { resource } from '../../app/shared/resources.ts'
import type { Account } from './account.ts'
import { winCampaignBattle } from './campaign.ts'
import { spend } from './deeds.ts'
import type { Difficulty } from './doom-tower.ts'

/**
 * Battles that the game fights by itself, one after the other, in the one place that it has for them. They stay there
 * until others begin.
 */
export interface BackgroundBattles {
  runId: string
  kind: keyof typeof fights
  /** The stage of each battle. */
  stageIds: number[]
  difficulty: Difficulty
  startedAt: number
  /** How long a battle takes. */
  battleMs: number
  fought: number
  won: number
  /** Keys that they have cost. */
  spent: number
  energyBefore: number
  /** Buys new keys, once, when they run out. */
  refill: 'off' | 'armed' | 'bought'
  hasEnded: boolean
  isCollected: boolean
  /** On whose behalf they were begun. */
  owner: { action: string; botSession: string; processStartedUtc: string; periodId: string }
}

const FORTRESS_ENERGY = 20
const FORTRESS_KEYS = 6
export const REFILL_GEMS = 150

/** How each kind of battle is fought, and what it costs; false when that cannot be paid. */
const fights = {
  campaign: (account: Account, _battles: BackgroundBattles, now: number) => winCampaignBattle(account, now),
  fortress: (account: Account, battles: BackgroundBattles, now: number) => {
    if (account.stock.amount(resource.fortressKey) < 1 && battles.refill === 'armed') {
      if (!spend(account, resource.gem, REFILL_GEMS, now)) return false
      account.stock.gain(resource.fortressKey, FORTRESS_KEYS, now)
      battles.refill = 'bought'
    }
    if (account.stock.amount(resource.energy) < FORTRESS_ENERGY) return false
    return (
      payKeys(account, battles, resource.fortressKey, 1, now) && spend(account, resource.energy, FORTRESS_ENERGY, now)
    )
  },
  climb: (account: Account, battles: BackgroundBattles, now: number) => {
    if (!payKeys(account, battles, resource.doomTowerGoldKey, 1, now)) return false
    account.doomTower.passed[battles.difficulty].floors++
    return true
  },
  bosses: (account: Account, battles: BackgroundBattles, now: number) =>
    payKeys(account, battles, resource.doomTowerSilverKey, 2, now),
}

function payKeys(account: Account, battles: BackgroundBattles, type: number, keys: number, now: number): boolean {
  if (!spend(account, type, keys, now)) return false
  battles.spent += keys
  return true
}

/** What stands in the way of other battles: those that go on, or whose rewards wait. */
export function uncollectedBattles({ background }: Account): BackgroundBattles | null {
  return background?.isCollected ? null : background
}

/** Lets the battles go on as far as they come by now. */
export function fightOn(account: Account, now: number): void {
  const battles = account.background
  if (!battles) return
  while (!battles.hasEnded && battles.startedAt + (battles.fought + 1) * battles.battleMs <= now) {
    if (!fights[battles.kind](account, battles, now)) battles.hasEnded = true
    else {
      battles.fought++
      battles.won++
    }
    if (battles.fought === battles.stageIds.length) battles.hasEnded = true
  }
}
