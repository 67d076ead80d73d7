import type { GearSquad, HeroTypes, SquadGearProvider } from '../../shared/squad-gear.ts'

/** The outside tools whose squads can be imported */
export const IMPORT_SOURCES: { id: SquadGearProvider; name: string }[] = [
  { id: 'xtender', name: 'RSL Xtender' },
  { id: 'gestal', name: 'Gestal Desktop' },
  { id: 'rsl-helper', name: 'RSL Helper' },
]

export function squadSourceName(source: string): string {
  return IMPORT_SOURCES.find(({ id }) => id === source)?.name ?? 'Native snapshots'
}

/** Squads for a select, under the folders that they have in their tool */
export function squadOptions(squads: GearSquad[]) {
  const groups = Map.groupBy(squads, ({ source, category }) => [squadSourceName(source), ...category].join(' / '))
  return [...groups].map(([label, squads]) => ({
    label,
    options: squads.map(({ id, name }) => ({ value: id, label: name })),
  }))
}

type NameOf = (typeId: number) => string

/** An owned champion, by its id in the account */
export function heroName(heroId: number | string, heroTypes: HeroTypes, nameOf: NameOf): string {
  const typeId = heroTypes[heroId]
  return typeId === undefined ? `Unknown champion (Raid ID ${heroId})` : nameOf(typeId)
}

/** The core and the engine speak of champions by their ids. */
export function nameChampionsInText(text: string, heroTypes: HeroTypes, nameOf: NameOf): string {
  return text.replace(
    /\b(?:both champions (\d+) and (\d+)|champion (\d+))\b/gi,
    (_, one?: string, other?: string, single?: string) =>
      single === undefined
        ? `both ${heroName(one ?? '', heroTypes, nameOf)} and ${heroName(other ?? '', heroTypes, nameOf)}`
        : heroName(single, heroTypes, nameOf),
  )
}
