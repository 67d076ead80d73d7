import { ClassicArenaStore } from './classic-arena.ts'
import { CursedCityStore } from './cursed-city-store.ts'
import { DemonLordStore } from './demon-lord-store.ts'
import { DoomTowerStore } from './doom-tower-store.ts'
import { DungeonReplayStore } from './dungeon-replay-store.ts'
import { FactionWarsStore } from './faction-wars-store.ts'
import { ForgeStore } from './forge-store.ts'
import { GrimForestStore } from './grim-forest-store.ts'
import { IronTwinsStore } from './iron-twins-store.ts'
import { LiveArenaStore } from './live-arena-store.ts'
import { TagArenaStore } from './tag-arena-store.ts'

/** Every store of settings, each in a folder of its own under the path that `durablePath` gives its name. */
export function openSettingsStores(durablePath: (name: string) => string) {
  return {
    classicArena: new ClassicArenaStore(durablePath('classic-arena')),
    ironTwins: new IronTwinsStore(durablePath('iron-twins')),
    demonLord: new DemonLordStore(durablePath('demon-lord')),
    doomTower: new DoomTowerStore(durablePath('doom-tower')),
    tagArena: new TagArenaStore(durablePath('tag-arena')),
    liveArena: new LiveArenaStore(durablePath('live-arena')),
    grimForest: new GrimForestStore(durablePath('grim-forest')),
    cursedCity: new CursedCityStore(durablePath('cursed-city')),
    factionWars: new FactionWarsStore(durablePath('faction-wars')),
    dungeonReplay: new DungeonReplayStore(durablePath('dungeon-replay')),
    forge: new ForgeStore(durablePath('forge')),
  }
}

export type SettingsStores = ReturnType<typeof openSettingsStores>
