import { formatCount } from './figures.ts'
import { type Count, counted, sentences } from './phrases.ts'

/** What the daily quest handlers report, whether as a typed result or as a line of output. */

interface QuestProgress {
  state: string
  countCollected: Count
  countRequired: Count
}

const CAMPAIGN_STATE_TEXTS: Record<string, string> = {
  'no-quest': 'no campaign quest is available',
  complete: 'the campaign quest is already complete',
  ready: 'ready to run',
  'team-selection': 'the team selection is open',
  settings: 'the Auto Battles settings are open',
  'background-ready': 'the Auto Battles run is configured and ready',
  'background-running': 'the background battles are running',
  'background-complete': 'the background battles finished',
  'rewards-pending': 'the battle results are waiting to be collected',
  collected: 'the battle results are collected',
  pending: 'a step is in progress',
  blocked: 'the run is blocked',
}

const CAMPAIGN_BATTLE_TEXTS: Record<string, string> = {
  win: 'Battle won.',
  loss: 'Battle lost.',
  running: 'Battle still running.',
  unknown: 'Battle result unknown.',
}

const TAVERN_STATE_TEXTS: Record<string, string> = {
  complete: 'the quest is complete',
  ready: 'ready to feed',
  pending: "the feed is submitted and awaiting the game's progress read",
  'no-quest': 'no tavern quest is available',
  'no-champion': 'no eligible level-1 champion is available',
  'no-brew': 'no matching brew stock is available',
}

const ARTIFACT_STATE_TEXTS: Record<string, string> = {
  complete: 'the quest is already complete',
  ready: 'ready to upgrade an artifact or accessory',
  pending: 'the upgrade is submitted and awaiting reconciliation',
  'no-quest': 'no artifact upgrade quest is available',
  'no-artifact': 'no eligible artifact or accessory is available',
  'no-silver': 'not enough silver for the selected upgrade',
  'above-limit': 'the cheapest accessory upgrade exceeds the saved silver limit',
}

interface CampaignReport extends QuestProgress {
  stageId: Count
  energy: Count
  energyCost: Count
  battleResult: string
}

export function describeCampaignResult(report: CampaignReport): string {
  const { stageId, energy, energyCost, battleResult } = report
  return sentences(
    stateSentence('Campaign', CAMPAIGN_STATE_TEXTS, report, 'quest victories'),
    CAMPAIGN_BATTLE_TEXTS[battleResult] ?? '',
    Number(stageId) > 0 && `Stage ${stageId} costs ${energyCost} energy per battle; ${energy} energy left.`,
  )
}

interface TavernReport extends QuestProgress {
  heroId: Count
  level: Count
  brewCount: Count
}

export function describeTavernResult(report: TavernReport): string {
  return sentences(
    stateSentence('Tavern', TAVERN_STATE_TEXTS, report, 'points'),
    Number(report.heroId) > 0 &&
      `The champion is level ${report.level}; ${counted(report.brewCount, 'brew')} remaining.`,
  )
}

interface ArtifactReport extends QuestProgress {
  artifactId: Count
  isAccessory: boolean
  rankId: Count
  level: Count
  silverCost: Count
  silverBalance: Count
  failedUpgrades: Count
}

export function describeArtifactUpgradeResult(report: ArtifactReport): string {
  const { artifactId, isAccessory, rankId, level, silverCost, silverBalance, failedUpgrades } = report
  return sentences(
    stateSentence('Artifact upgrade', ARTIFACT_STATE_TEXTS, report, 'points'),
    Number(artifactId) > 0 &&
      `${isAccessory ? 'Accessory' : 'Artifact'} ${artifactId}, rank ${rankId}, level ${level}.`,
    Number(silverCost) > 0 && `Upgrade cost: ${silverCost} silver.`,
    `Silver balance: ${silverBalance}.`,
    Number(failedUpgrades) > 0 && `Failed upgrades: ${failedUpgrades}.`,
  )
}

function stateSentence(subject: string, phrases: Record<string, string>, report: QuestProgress, unit: string): string {
  const { state, countCollected, countRequired } = report
  const progress = Number(countRequired) > 0 ? ` (${countCollected}/${countRequired} ${unit})` : ''
  return `${subject}: ${phrases[state] ?? `state ${state}`}${progress}.`
}

interface GearSaleReport {
  state: string
  examined: Count
  sold: Count
  kept: Count
  silverEarned: Count
}

export function describePostFightGearResult({ state, examined, sold, kept, silverEarned }: GearSaleReport): string {
  switch (state) {
    case 'no-gear':
      return 'Post-fight gear: no newly earned gear.'
    case 'kept-all':
      return `Post-fight gear: kept all ${counted(kept, 'piece')}.`
    case 'sold': {
      const rest = Number(kept) > 0 ? `, kept ${kept}` : ''
      return `Post-fight gear: sold ${sold} (+${formatCount(Number(silverEarned))} silver)${rest}.`
    }
    case 'inspected':
      return `Post-fight gear inspect: examined ${counted(examined, 'piece')}.`
    default:
      return `Post-fight gear: ${state} (examined ${examined}, sold ${sold}, kept ${kept}).`
  }
}

interface SummonReport extends QuestProgress {
  shardCount: Count
  summonToReserve: boolean
}

export function describeSummonResult(report: SummonReport): string {
  const { countCollected, countRequired, shardCount } = report
  return sentences(
    summonSentence(report),
    Number(countRequired) > 0 && `${countCollected} of ${countRequired} champions summoned for the daily quest.`,
    Number(shardCount) > 0 && `${counted(shardCount, 'Mystery Shard')} remaining.`,
  )
}

function summonSentence({ state, summonToReserve }: SummonReport): string {
  const place = summonToReserve ? 'the Reserve Vault' : 'the collection'
  const texts: Record<string, string> = {
    complete: `Summoned to ${place}.`,
    ready: `Ready to summon to ${place}.`,
    pending: `Submitted a summon to ${place}.`,
    'no-quest': 'No eligible summon quest.',
    'no-shards': 'No Mystery Shards to open.',
    'no-space': 'No collection space.',
    'reserve-locked': 'The reserve vault is locked.',
  }
  return texts[state] ?? `state: ${state}`
}
