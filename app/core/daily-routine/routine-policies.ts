import { messageOf } from '../../shared/message-of.ts'
import type { RunOrderArea, RunOrderPlan } from '../../shared/run-order.ts'
import type { ClassicArenaPolicy } from '../../shared/settings/classic-arena.ts'
import type { CursedCityPolicy } from '../../shared/settings/cursed-city.ts'
import type { DailyPolicy } from '../../shared/settings/daily-policy.ts'
import type { DemonLordPolicy } from '../../shared/settings/demon-lord.ts'
import type { DoomTowerPolicy } from '../../shared/settings/doom-tower.ts'
import type { DungeonReplayPolicy } from '../../shared/settings/dungeon-replay.ts'
import type { FactionWarsPolicy } from '../../shared/settings/faction-wars.ts'
import type { ForgePolicy } from '../../shared/settings/forge.ts'
import type { GrimForestPolicy } from '../../shared/settings/grim-forest.ts'
import type { IronTwinsPolicy } from '../../shared/settings/iron-twins.ts'
import type { TagArenaSettings } from '../../shared/settings/tag-arena.ts'
import type { PolicyRead } from '../live-arena/live-arena-runtime.ts'
import type { RoomSchedule } from '../settings/doom-tower-store.ts'
import type { PendingPotion } from '../settings/dungeon-replay-store.ts'
import type { ForgeActivity } from '../settings/forge-store.ts'
import { DEFAULT_RUN_ORDER } from '../settings/run-order-store.ts'
import type { SettingsStores } from '../settings/stores.ts'

/** What the operator has saved for an account. Null for an area whose file can't be used: it takes no part. */
export interface RoutinePolicies {
  runOrder: RunOrderPlan
  daily: DailyPolicy | null
  /** Why the saved team of the Campaign run can't be used. */
  campaignTeamHold: string | null
  /** Also null for an account without rules, and while the arena is off. */
  classicArena: ClassicArenaPolicy | null
  /** They are there, but can't be read. */
  areArenaRulesBroken: boolean
  cursedCity: CursedCityPolicy | null
  /** The area's switch stands in the Run order; null while it is off. */
  demonLord: DemonLordPolicy | null
  doomTower: DoomTowerPolicy | null
  dungeons: DungeonReplayPolicy | null
  factionWars: FactionWarsPolicy | null
  forge: ForgePolicy | null
  grimForest: GrimForestPolicy | null
  ironTwins: IronTwinsPolicy | null
  /** Its own evaluation tells why it can't be used. */
  liveArena: Exclude<PolicyRead, null>
  tagArena: TagArenaSettings | null
  /** The rewards of Advanced quests are claimed without the operator. */
  claimsAdvancedQuests: boolean
  /** Why files can't be used. */
  failures: PolicyFailures
}

export type PolicyFailures = Partial<Record<RunOrderArea | 'Run order', string>>

export function readRoutinePolicies(stores: SettingsStores, accountId: number): RoutinePolicies {
  const failures: PolicyFailures = {}
  const read = <T>(area: keyof PolicyFailures, store: { settings(accountId: number): T }): T | null => {
    try {
      return store.settings(accountId)
    } catch (error) {
      failures[area] = messageOf(error)
      return null
    }
  }
  const runOrder = read('Run order', stores.runOrder) ?? { order: [...DEFAULT_RUN_ORDER], enabled: {} }
  const daily = read('Daily quests', stores.dailyPolicy)
  const classicArena = daily?.arenaFarmingEnabled ? read('Classic Arena', stores.classicArena) : null
  const areArenaRulesBroken = failures['Classic Arena'] !== undefined
  if (daily?.arenaFarmingEnabled && !classicArena)
    failures['Classic Arena'] =
      `DAILY_ROUTINE_ARENA_RULES_UNAVAILABLE: ${failures['Classic Arena'] ?? 'no saved Classic Arena rules for this account; save them in Areas first.'}`
  return {
    failures,
    runOrder,
    daily,
    campaignTeamHold: daily?.dailyQuestsEnabled ? stores.campaignTeam.holdReason(accountId) : null,
    doomTower: read('Doom Tower', stores.doomTower),
    ironTwins: read('Iron Twins', stores.ironTwins),
    grimForest: read('Grim Forest', stores.grimForest),
    factionWars: read('Faction Wars', stores.factionWars),
    dungeons: read('Dungeons & keeps', stores.dungeonReplay),
    forge: read('Forge', stores.forge),
    tagArena: read('Tag Team Arena', stores.tagArena),
    claimsAdvancedQuests: claimsAdvancedQuests(stores, accountId),
    cursedCity: read('Cursed City (Sintranos)', stores.cursedCity),
    demonLord: runOrder.enabled['Demon Lord'] ? read('Demon Lord', stores.demonLord) : null,
    classicArena,
    areArenaRulesBroken,
    liveArena: read('Live Arena', stores.liveArena) ?? { error: failures['Live Arena'] as string },
  }
}

/** Which areas take part; null where that can't be known. */
export function areaSwitches(
  policies: RoutinePolicies,
): Record<Exclude<RunOrderArea, 'Campaign quest'>, boolean | null> {
  const { daily, demonLord, runOrder, liveArena } = policies
  const hasDemonLord = runOrder.enabled['Demon Lord'] === true
  return {
    'Daily quests': daily?.dailyQuestsEnabled ?? null,
    'Classic Arena': policies.areArenaRulesBroken ? null : (daily?.arenaFarmingEnabled ?? null),
    'Tag Team Arena': policies.tagArena?.enabled ?? null,
    'Live Arena': 'error' in liveArena ? null : liveArena.enabled,
    'Demon Lord': hasDemonLord && !demonLord ? null : hasDemonLord,
    'Doom Tower': policies.doomTower?.progressionEnabled ?? null,
    'Iron Twins': policies.ironTwins?.enabled ?? null,
    'Grim Forest': policies.grimForest?.enabled ?? null,
    'Cursed City (Sintranos)': policies.cursedCity?.enabled ?? null,
    'Faction Wars': policies.factionWars?.enabled ?? null,
    'Dungeons & keeps': policies.dungeons?.enabled ?? null,
    Forge: policies.forge?.enabled ?? null,
  }
}

/** Settings that can't be read claim nothing. */
function claimsAdvancedQuests({ questRewards }: SettingsStores, accountId: number): boolean {
  try {
    return questRewards.settings(accountId).advanced
  } catch {
    return false
  }
}

/** What the engine's own files tell of work that it began. */
export interface EngineRecords {
  /** A clear of the Cursed City still waits for the credit of its quest. */
  cursedCityCredit: boolean
  /** A battle has ended, and its result is still to be read back. */
  cryptFinish: boolean
  dungeonFinish: boolean
  potion: PendingPotion | null
  forge: ForgeActivity | null
  /** Which secret rooms are closed; null when there is no evidence of any. */
  secretRooms: RoomSchedule | null
  /** The fortress keys of this Sunday were bought. */
  sundayRefill: boolean
}

/** Only the files of areas that take part are opened. */
export function readEngineRecords(
  stores: SettingsStores,
  { cursedCity, factionWars, dungeons, forge, doomTower, ironTwins }: RoutinePolicies,
  accountId: number,
  now: number,
): EngineRecords {
  const hasRooms = doomTower?.progressionEnabled && doomTower.secretRoomsEnabled
  return {
    cursedCityCredit: cursedCity?.enabled === true && stores.cursedCity.pendingQuestCredit(accountId, now),
    cryptFinish: factionWars?.enabled === true && stores.factionWars.pendingFinish(accountId, now),
    dungeonFinish: dungeons?.enabled === true && stores.dungeonReplay.pendingFinish(accountId, now),
    potion: dungeons?.enabled && dungeons.potionMix ? stores.dungeonReplay.pendingPotion(accountId) : null,
    forge: forge?.enabled ? stores.forge.activity(accountId, now) : null,
    sundayRefill: ironTwins?.enabled === true && stores.ironTwins.hasCompletedSundayRefill(accountId, now),
    secretRooms: hasRooms ? stores.doomTower.roomSchedule(accountId, now) : null,
  }
}
