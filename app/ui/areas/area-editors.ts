import type { ComponentType } from 'react'
import type { RunOrderArea } from '../../shared/run-order.ts'
import type { EditorPanelProps } from '../navigation/panel-props.ts'
import { lazyUnit } from '../pieces/lazy-unit.tsx'

/** The editor of each area, in a folder of its own, which is fetched when the editor first opens. */
export const areaEditors: Record<RunOrderArea, ComponentType<EditorPanelProps>> = {
  'Daily quests': lazyUnit(() => import('./daily-quests/daily-quests-editor.tsx'), 'DailyQuestsEditor'),
  'Demon Lord': lazyUnit(() => import('./demon-lord/demon-lord-editor.tsx'), 'DemonLordEditor'),
  'Doom Tower': lazyUnit(() => import('./doom-tower/doom-tower-editor.tsx'), 'DoomTowerEditor'),
  'Iron Twins': lazyUnit(() => import('./iron-twins/iron-twins-editor.tsx'), 'IronTwinsEditor'),
  'Classic Arena': lazyUnit(() => import('./classic-arena/classic-arena-editor.tsx'), 'ClassicArenaEditor'),
  'Live Arena': lazyUnit(() => import('./live-arena/live-arena-editor.tsx'), 'LiveArenaEditor'),
  'Tag Team Arena': lazyUnit(() => import('./tag-team-arena/tag-team-arena-editor.tsx'), 'TagTeamArenaEditor'),
  'Dungeons & keeps': lazyUnit(() => import('./dungeons-keeps/dungeons-keeps-editor.tsx'), 'DungeonsEditor'),
  'Grim Forest': lazyUnit(() => import('./grim-forest/grim-forest-editor.tsx'), 'GrimForestEditor'),
  'Cursed City (Sintranos)': lazyUnit(
    () => import('./cursed-city-sintranos/cursed-city-sintranos-editor.tsx'),
    'CursedCityEditor',
  ),
  Forge: lazyUnit(() => import('./forge/forge-editor.tsx'), 'ForgeEditor'),
  'Campaign quest': lazyUnit(() => import('./campaign-quest/campaign-quest-editor.tsx'), 'CampaignQuestEditor'),
  'Faction Wars': lazyUnit(() => import('./faction-wars/faction-wars-editor.tsx'), 'FactionWarsEditor'),
}
