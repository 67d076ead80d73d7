import { join } from 'node:path'
import type { ActionRequest } from '../../shared/action-request.ts'
import type { ActionName } from '../../shared/actions.ts'
import type { ArenaArea } from '../../shared/squad-gear.ts'
import type { SettingsStores } from '../settings/stores.ts'
import type { ActionSquads } from '../squad-gear/action-squads.ts'

interface OutfitSources {
  settings: Pick<SettingsStores, 'campaignTeam' | 'ironTwins'>
  squads: ActionSquads
}

/** What an account has set up for an action elsewhere. Null where it has set up nothing. */
export type Outfit = ReturnType<typeof readOutfit>

/** Throws what keeps a setting from being read. */
export function readOutfit(request: ActionRequest, { settings, squads }: OutfitSources) {
  const { action, accountId } = request
  const isIronTwins = action === 'iron-twins'
  const arena = arenaOf(request)
  return {
    campaignHeroIds: action === 'campaign-daily' ? settings.campaignTeam.settings(accountId) : null,
    ironTwinsSquad: isIronTwins ? squads.getIronTwinsSquad(accountId) : null,
    arenaSquad: arena && squads.getArenaSquad(accountId, arena),
    battleSquads: squads.getBattleSquads(accountId, request),
    sundayKeys: isIronTwins ? settings.ironTwins.settings(accountId).purchaseSundayKeys : null,
  }
}

function arenaOf({ action, liveArenaAction }: ActionRequest): ArenaArea | null {
  if (action === 'classic-arena-farm') return 'classic-arena'
  if (action === 'tag-arena-farm') return 'tag-team-arena'
  return liveArenaAction?.step === 'find-opponent' ? 'live-arena' : null
}

interface MessageFacts {
  request: ActionRequest
  /** Start of the game process, in the snapshot's own words. */
  startedUtc: string
  outfit: Outfit
  /** Replace the request's own when there are any. */
  excludedOpponentIds: number[]
}

/** What the engine is told; a resident host also gets the `botSession`. */
export type EngineMessage = ReturnType<typeof engineMessage>

export function engineMessage({ request, startedUtc, outfit, excludedOpponentIds }: MessageFacts) {
  const { sessionId, targetKey, targetStageId, targetOpponentId, questId, ...told } = request
  const version = versions.find(([, holds]) => holds(request, outfit))?.[0] ?? 1
  const assigned = Object.fromEntries(Object.entries(outfit).filter(([, value]) => value !== null))
  return {
    version,
    ...told,
    ...(namesQuest(request) && { questId }),
    startedUtc,
    ...assigned,
    ...(excludedOpponentIds.length > 0 && { excludedOpponentIds }),
  }
}

/** The first that applies. */
const versions: [version: number, holds: (request: ActionRequest, outfit: Outfit) => unknown][] = [
  [7, ({ action }) => action === 'gear-ascension'],
  [6, ({ action, accessoryUpgrade }) => accessoryUpgrade || action === 'glyph-apply'],
  [5, (_, { battleSquads }) => battleSquads],
  [4, (_, { arenaSquad }) => arenaSquad],
  [3, (_, { ironTwinsSquad }) => ironTwinsSquad],
  [2, (_, { campaignHeroIds }) => campaignHeroIds],
]

const questActions: ActionName[] = ['quest-claim', 'gear-ascension', 'glyph-apply']

/** Elsewhere the quest only matters to the core itself. */
function namesQuest({ action, accessoryUpgrade }: ActionRequest): boolean {
  return accessoryUpgrade === true || questActions.includes(action)
}

/** The folders of the profile in which the engine keeps its records and finds its settings. */
const folders = {
  CORVA_ACTION_PAUSE_DIRECTORY: 'action-pause',
  CORVA_CLASSIC_ARENA_HISTORY: 'classic-arena',
  CORVA_DOOM_TOWER_HISTORY: 'doom-tower',
  CORVA_DEMON_LORD_HISTORY: 'demon-lord',
  CORVA_IRON_TWINS_HISTORY: 'iron-twins',
  CORVA_TAG_ARENA_HISTORY: 'tag-arena',
  CORVA_LIVE_ARENA_SHOP_HISTORY: 'live-arena-shop',
  CORVA_GRIM_FOREST_HISTORY: 'grim-forest',
  CORVA_CURSED_CITY_ROOT: 'cursed-city',
  CORVA_FACTION_WARS_ROOT: 'faction-wars',
  CORVA_DUNGEON_REPLAY_ROOT: 'dungeon-replay',
  CORVA_FORGE_ROOT: 'forge',
  CORVA_GEAR_ASCENSION_ROOT: 'gear-ascension',
  CORVA_GLYPH_ROOT: 'glyphs',
  CORVA_WEEKLY_CLAN_BOSS_ROOT: 'weekly-clan-boss',
  CORVA_GEAR_SELL_ROOT: 'gear-sell',
  CORVA_CAMPAIGN_HISTORY: 'campaign',
}

/** What every process of the engine that acts is told at its start. */
export function engineVariables(profile: string, activatedAt: string | null): NodeJS.ProcessEnv {
  const paths = Object.entries(folders).map(([name, folder]) => [name, join(profile, folder)])
  return { ...Object.fromEntries(paths), CORVA_BOT_ACTIVATED_UTC: activatedAt ?? undefined }
}
