import type { ActionName } from '../../shared/actions.ts'
import { canonical } from '../../shared/canonical.ts'
import { RECOVERY_SCREENS } from '../../shared/navigation-views.ts'
import { resource } from '../../shared/resources.ts'
import { RUN_ORDER_AREA_ACTIONS, RUN_ORDER_AREAS, type RunOrderArea } from '../../shared/run-order.ts'
import type { ClassicArenaPolicy } from '../../shared/settings/classic-arena.ts'
import type { TagArenaSettings } from '../../shared/settings/tag-arena.ts'
import { activeScreens } from '../../shared/snapshot/reading.ts'
import type { ArenaInboxItem } from '../../shared/snapshot/snapshot.ts'
import { DAY_MS, instantOf, MINUTE_MS, utcDay } from '../../shared/time.ts'
import { retryDelay } from '../runs/retry-delay.ts'
import { PLACE_SCREENS } from './area-screens.ts'
import type { RoutineFacts } from './routine-facts.ts'
import type { RoutinePolicies } from './routine-policies.ts'
import { isBesideBattle, type RoutineRow } from './routine-tasks.ts'
import { hasMissedItsMoment, isNextPartDue } from './unfinished-work.ts'

/** For a look at refills that may not be there. */
const REFILL_RETRY_MS = 5 * MINUTE_MS

/** So often in a row a task may be tried again at once. */
const MISSED_MOMENTS = 3

/** So many parts may follow each other at once although the game shows nothing of them. */
const UNSEEN_PARTS = 20

/** A task that was started, or was to be, and is left alone for a while. */
export interface Cooldown {
  at: number
  /** How many tries before this one changed nothing, in a row. */
  fruitless: number
  /** It looked for refills. */
  isRefill: boolean
  /** The day and the settings then: others are worth an early try. */
  setting: string
}

/** What is remembered of an account's tasks. */
interface TaskMemory {
  /** By the keys of their tasks. */
  cooldowns: ReadonlyMap<string, Cooldown>
  /** When the battle was first seen that the game fights by itself now. */
  battleSince: number
  /** When the account was last seen in the lobby of the Live Arena. */
  inLobbyAt: number
}

export function isCooling(row: RoutineRow, facts: RoutineFacts, memory: TaskMemory): boolean {
  if (isEmptyVisit(row) && facts.now - memory.inLobbyAt < REFILL_RETRY_MS) return true
  const cooldown = memory.cooldowns.get(taskKey(row, facts))
  if (!cooldown || facts.now >= endOf(cooldown, row, facts)) return false
  if (cooldown.fruitless < UNSEEN_PARTS && isNextPartDue(row, facts)) return false
  if (cooldown.fruitless < MISSED_MOMENTS && hasMissedItsMoment(row, facts)) return false
  // Such a battle gives the work beside it one chance at once.
  return !(isBesideBattle(row) && cooldown.at < memory.battleSince)
}

export function coolDown(row: RoutineRow, facts: RoutineFacts, { cooldowns }: TaskMemory): Cooldown {
  const last = cooldowns.get(taskKey(row, facts))
  const setting = settingOf(row.action, facts)
  const isRepeated = last !== undefined && last.setting === setting
  return { at: facts.now, fruitless: isRepeated ? last.fruitless + 1 : 0, isRefill: isRefillTry(row, facts), setting }
}

/** Until when a task is left alone, as long as nothing speaks for an earlier try. */
export function coolingEnd({ at, fruitless, isRefill }: Cooldown): number {
  return at + Math.max(retryDelay(fruitless), isRefill ? REFILL_RETRY_MS : 0)
}

/** The task may go on at once; but when that leads nowhere again and again, it waits as all others do. */
export function withoutWait(cooldown: Cooldown): Cooldown {
  const wait = coolingEnd(cooldown) - cooldown.at
  return cooldown.fruitless < MISSED_MOMENTS ? { ...cooldown, at: cooldown.at - wait } : cooldown
}

function endOf(cooldown: Cooldown, { action }: RoutineRow, facts: RoutineFacts): number {
  const isOutdated = cooldown.fruitless > 0 && cooldown.setting !== settingOf(action, facts)
  return coolingEnd(isOutdated ? { ...cooldown, fruitless: 0 } : cooldown)
}

/** Without tokens the lobby of the Live Arena only shows whether there are refills. */
function isEmptyVisit({ liveArenaAction }: RoutineRow): boolean {
  return liveArenaAction?.step === 'open' && liveArenaAction.tokens === 0
}

/** Names the work of a task. Real headway gives it another name, under which it may go on at once. */
export function taskKey(row: RoutineRow, facts: RoutineFacts): string {
  const { action, targetKey = '', targetStageId = '' } = row
  return `${action}:${workOf(row, facts) ?? (keyedByTarget.includes(action) ? targetKey : targetStageId)}`
}

/** These only leave a screen. */
export const WAYS_OUT: ReadonlySet<ActionName> = new Set(['return-bastion', 'doom-tower-reconcile'])

const keyedByTarget: ActionName[] = ['artifact-upgrade', 'glyph-apply', 'live-arena-match']

function workOf({ action, targetKey, targetStageId }: RoutineRow, facts: RoutineFacts): string | null {
  const { account, state, policies, now } = facts
  const { DemonLord: boss, Gems, TagTokens } = account
  switch (action) {
    case 'market-shards':
      return account.MarketStock?.Revision ?? ''
    case 'return-bastion':
    case 'doom-tower-reconcile':
      return activeScreens(state)
        .filter(screen => RECOVERY_SCREENS.has(screen) || PLACE_SCREENS.has(screen))
        .sort()
        .join('|')
    case 'demon-lord-daily': {
      if (targetKey === 'demon-lord:chests') return `chests:${boss.PendingChestDifficultyCount}`
      const attack = boss.Difficulties.find(({ DifficultyId }) => DifficultyId === targetStageId)?.OwnAttack
      return `${targetStageId}:${boss.StartTimeUtc}:${attack?.SpentKeys ?? 0}`
    }
    case 'live-arena-match':
      return targetKey?.startsWith('buy-shop-refill:') ? `${targetKey}:${utcDay(now)}:${Gems}` : null
    case 'classic-arena-farm':
      return account.ClassicTokens === 0 ? refillWork(policies.classicArena, resource.classicToken, facts) : null
    case 'tag-arena-farm':
      return TagTokens === 0 ? refillWork(policies.tagArena, resource.tagToken, facts) : null
    default:
      return null
  }
}

/** Whatever could bring tokens. */
function refillWork(rules: ClassicArenaPolicy | TagArenaSettings | null, token: number, facts: RoutineFacts): string {
  const { account, now } = facts
  const items = account.ArenaInbox.Items?.filter(item => item.ResourceTypeId === token)
  const gems = rules && 'maxGemRefillsPerReset' in rules && rules.maxGemRefillsPerReset ? account.Gems : null
  return `refill:${canonical([utcDay(now), rules, items?.map(item => [item.ItemId, isExpiring(item, now)]), gems])}`
}

/** Such a refill may be taken by other rules. */
function isExpiring({ ExpiresUtc }: ArenaInboxItem, now: number): boolean {
  return instantOf(ExpiresUtc) - now <= DAY_MS
}

function isRefillTry(row: RoutineRow, { account }: RoutineFacts): boolean {
  if (row.action === 'tag-arena-farm') return account.TagTokens === 0
  if (row.action === 'classic-arena-farm') return account.ClassicTokens === 0
  return row.liveArenaAction?.step === 'buy-shop-refill' || isEmptyVisit(row)
}

const policyOf: Record<RunOrderArea, keyof RoutinePolicies> = {
  'Daily quests': 'daily',
  'Demon Lord': 'demonLord',
  'Doom Tower': 'doomTower',
  'Iron Twins': 'ironTwins',
  'Classic Arena': 'classicArena',
  'Live Arena': 'liveArena',
  'Tag Team Arena': 'tagArena',
  'Dungeons & keeps': 'dungeons',
  'Grim Forest': 'grimForest',
  'Cursed City (Sintranos)': 'cursedCity',
  Forge: 'forge',
  'Campaign quest': 'daily',
  'Faction Wars': 'factionWars',
}

function settingOf(action: ActionName, { policies, now }: RoutineFacts): string {
  const area = RUN_ORDER_AREAS.find(one => RUN_ORDER_AREA_ACTIONS[one].includes(action))
  return canonical([utcDay(now), area && policies[policyOf[area]]])
}
