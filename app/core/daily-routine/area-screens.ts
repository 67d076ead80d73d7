import type { ActionName } from '../../shared/actions.ts'
import { showsView } from '../../shared/snapshot/reading.ts'
import type { SnapshotState, ViewIdentity } from '../../shared/snapshot/snapshot.ts'
import { GRIM_FOREST_OWNED_VIEWS } from '../runs/grim-forest-work.ts'

export const CURSED_CITY_VIEWS: ReadonlySet<string> = new Set([
  'CursedCityMapContext',
  'CursedCityHUDContext',
  'HeroesSelectionCursedCityDialogContext',
  'BattleFinishCursedCityDialogContext',
  'CursedCityMainBossUnlockedOverlayContext',
])

export const FACTION_WARS_VIEWS: ReadonlySet<string> = new Set([
  'FractionWarsMapContext',
  'FractionWarsDialogContext',
  'FractionWarsHUDContext',
  'HeroesSelectionFractionWarsDialogContext',
  'BattleFinishFractionWarsDialogContext',
])

export const DUNGEON_FINISH: ReadonlySet<string> = new Set(['BattleFinishDungeonDialogContext'])

export const SHOP: ReadonlySet<string> = new Set(['ShopAggregatorDialogContext'])

export const DOOM_TOWER_FINISH = 'BattleFinishDoomTowerDialogContext'

/** A place in the game where the client can stay for as long as it likes. */
export interface Place {
  /** As the operator reads it. */
  name: string
  views: ReadonlySet<string>
  /** What is worked there. */
  actions: ActionName[]
  /** Every other task has to leave it first. */
  isClosed?: true
  /** What was begun there goes on before all other work. */
  isFirst?: true
}

const places: Place[] = [
  {
    name: 'the Live Arena lobby',
    views: new Set(['LiveArenaDialogContext']),
    actions: ['live-arena-match'],
    isClosed: true,
  },
  { name: 'the Arena board', views: new Set(['Arena3x3DialogContext']), actions: ['tag-arena-farm'], isClosed: true },
  { name: 'the Arena board', views: new Set(['ArenaDialogContext']), actions: ['classic-arena-farm'], isClosed: true },
  { name: 'the shop', views: SHOP, actions: ['market-shards'], isClosed: true },
  { name: 'the Demon Lord', views: new Set(['AllianceEnemiesDialogContext']), actions: ['demon-lord-daily'] },
  {
    name: 'the Doom Tower',
    views: new Set([
      'DoomTowerMapContext',
      'DoomTowerHUDContext',
      'HeroesSelectionDoomTowerDialogContext',
      DOOM_TOWER_FINISH,
    ]),
    actions: ['doom-tower-progression', 'doom-tower-secret-room', 'doom-tower-silver'],
  },
  {
    name: 'the Grim Forest',
    views: new Set(GRIM_FOREST_OWNED_VIEWS),
    actions: ['grim-forest-daily'],
    isFirst: true,
  },
  { name: 'the Cursed City', views: CURSED_CITY_VIEWS, actions: ['cursed-city-daily'], isFirst: true },
  { name: 'the Faction Wars', views: FACTION_WARS_VIEWS, actions: ['faction-wars-daily'], isFirst: true },
  { name: 'the dungeons', views: DUNGEON_FINISH, actions: ['dungeon-replay'], isFirst: true },
  // Only the operator fights there.
  {
    name: 'the clan boss',
    views: new Set(['HeroesSelectionHydraDialogContext', 'HeroesSelectionChimeraDialogContext']),
    actions: [],
  },
]

/** The screens of all these places. */
export const PLACE_SCREENS: ReadonlySet<string> = new Set(places.flatMap(({ views }) => [...views]))

/** Results that the task of their own area settles. That of the Doom Tower has a step of its own. */
export const AREA_RESULTS: ReadonlySet<string> = new Set(
  [...PLACE_SCREENS].filter(view => view.startsWith('BattleFinish') && view !== DOOM_TOWER_FINISH),
)

/** They can lie over other screens without being in front of them. */
export function autoBattleSettings({ Views }: SnapshotState): ViewIdentity | null {
  const isShown = ({ Visibility, ContextClass }: ViewIdentity) =>
    Visibility === 1 && ContextClass === 'AutoBattleSettingsOverlayContext'
  return Views?.find(isShown) ?? null
}

export function placeOf(state: SnapshotState): Place | null {
  return places.find(({ views }) => showsView(state, views)) ?? null
}

/** Whether the area of the task has the screen, so that it has to be settled before anything else. */
export function holdsScreen(action: ActionName, state: SnapshotState): boolean {
  return places.some(({ isFirst, actions, views }) => isFirst && actions.includes(action) && showsView(state, views))
}
