import internalNames from '../../shared/resource-names.json' with { type: 'json' }
import { resourceDisplayName } from './resource-display-name.ts'
import overrides from './resource-name-overrides.json' with { type: 'json' }

/** The game's own names of its resources, by resource type id in decimal digits. */
type ResourceNameTable = Record<string, string>

export const RESOURCE_NAMES: ResourceNameTable = internalNames

const LOWER_CASE_ICONS: ResourceNameTable = { 1: 'energy', 2: 'silver', 4: 'gem' }
const WITHOUT_ICON = ['UsaPromoTicket', 'BrokenHeroPart']

/** Icon files in the folder `./resources/`, by resource type id; a resource without a picture is absent. */
export const RESOURCE_ICONS: ResourceNameTable = Object.fromEntries(
  Object.entries(RESOURCE_NAMES)
    .filter(([, name]) => !WITHOUT_ICON.includes(name))
    .map(([id, name]) => [id, `${LOWER_CASE_ICONS[id] ?? sharedIcon(name)}.png`]),
)

/** All crypt keys look alike, and so do the grades of one relic material. */
function sharedIcon(name: string): string {
  if (name.startsWith('FractionWarKey_')) return 'FractionWarKey'
  return name.replace(/^(RelicCraftMaterial_.+)_[A-Za-z]+$/, '$1')
}

/** A wish for one resource: another label, or not to see it in the resource history. */
interface ResourceNameOverride {
  id: number
  defaultName: string
  customName: string | null
  show: boolean
}

/** The wishes that ship with the window. */
export const RESOURCE_NAME_OVERRIDES: ResourceNameOverride[] = overrides.overrides

type ResourceSettings = Map<number, ResourceNameOverride>

export function resourceSettingsById(overrides: ResourceNameOverride[] = []): ResourceSettings {
  return new Map(overrides.map(override => [override.id, override]))
}

export function isResourceShown(settings: ResourceSettings, id: number): boolean {
  return settings.get(id)?.show ?? true
}

/** The custom label, else that of the name which the balance itself carries, else that of the table's name. */
export function resourceLabel(
  settings: ResourceSettings,
  rawName: string | null | undefined,
  names: ResourceNameTable,
  id: number,
): string {
  return settings.get(id)?.customName ?? resourceDisplayName(rawName ?? names[id], id)
}
