import type { GearSquad, HeroTypes, SavedTeam, SquadGearProvider } from '../../shared/squad-gear.ts'

/** The outside tools whose squads can be imported */
export const IMPORT_SOURCES: { id: SquadGearProvider; name: string }[] = [
  { id: 'xtender', name: 'RSL Xtender' },
  { id: 'gestal', name: 'Gestal Desktop' },
  { id: 'rsl-helper', name: 'RSL Helper' },
]

export function squadSourceName(source: string): string {
  return IMPORT_SOURCES.find(({ id }) => id === source)?.name ?? 'Native snapshots'
}

/** Teams for a select. What was saved stays there when the game no longer lists it. */
export function teamChoices(teams: Pick<SavedTeam, 'id' | 'name'>[], saved: string | null, keep: string) {
  const isListed = saved === null || teams.some(({ id }) => id === saved)
  return [
    { value: null, label: keep },
    ...(isListed ? [] : [{ value: saved, label: `Saved team (${saved})` }]),
    ...teams.map(({ id, name }) => ({ value: id, label: name })),
  ]
}

/** Squads for a select, under the folders that they have in their tool */
export function squadChoices(squads: GearSquad[], saved: string | null) {
  const isListed = saved === null || squads.some(({ id }) => id === saved)
  const groups = Map.groupBy(squads, ({ source, category }) => [squadSourceName(source), ...category].join(' / '))
  return [
    { value: null, label: 'Keep current gear' },
    ...(isListed ? [] : [{ value: saved, label: 'Unavailable gear preset' }]),
    ...[...groups].map(([label, squads]) => ({
      label,
      options: squads.map(({ id, name }) => ({ value: id, label: name })),
    })),
  ]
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
