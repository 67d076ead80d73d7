import type { LiveryChoice } from '../../look/heraldry.ts'
import { type BannerLayout, bannerSlotId, defaultBannerLayout, RUN_ORDER_SLOT } from '../../pieces/banner/banner-art.ts'
import type { BannerPreset, BannerSettings } from '../../pieces/banner/banner-settings.ts'

/** Where an edit can start from */
interface StartingPoint {
  value: string
  label: string
  layout: BannerLayout
  /** The name of the preset that it is */
  preset?: string
}

export interface BannerDraft {
  slot: string
  /** The chosen starting point */
  from: string
  layout: BannerLayout
  /** Of the preset that is to be saved */
  name: string
}

const CURRENT = 'current'

export function draftOf(slot: string, heraldry: LiveryChoice, settings: BannerSettings): BannerDraft {
  const active = settings[bannerSlotId(slot, heraldry)]?.active
  return { slot, from: CURRENT, layout: active ?? defaultBannerLayout(slot, heraldry), name: '' }
}

interface StartingPoints {
  own: StartingPoint[]
  /** Once all liveries shared one banner of the Run order. */
  shared: StartingPoint[]
}

export function startingPoints(slot: string, heraldry: LiveryChoice, settings: BannerSettings): StartingPoints {
  const baseline = defaultBannerLayout(slot, heraldry)
  const { active = null, presets = [] } = settings[bannerSlotId(slot, heraldry)] ?? {}
  const legacy = slot === RUN_ORDER_SLOT ? settings[RUN_ORDER_SLOT] : undefined
  return {
    own: [
      { value: CURRENT, label: 'Current banner', layout: active ?? baseline },
      { value: 'builtin', label: 'Built-in default', layout: baseline },
      ...presets.map(({ name, layout }) => ({ value: `preset/${name}`, label: name, layout, preset: name })),
    ],
    shared: [
      ...(legacy?.active
        ? [{ value: 'legacy-current', label: 'Previously applied banner', layout: legacy.active }]
        : []),
      ...(legacy?.presets ?? []).map(({ name, layout }) => ({
        value: `legacy/${name}`,
        label: name,
        layout,
        preset: name,
      })),
    ],
  }
}

/** The chosen preset, when the name still says it */
export function updatedPreset({ from, name }: BannerDraft, presets: BannerPreset[]): BannerPreset | undefined {
  return presets.find(preset => from === `preset/${preset.name}` && isSameName(preset.name, name))
}

/**
 * The settings with the draft in force. With `asPreset` it is kept under its name too; the name of another preset is
 * refused, so that nothing is lost by accident.
 */
export function applyBannerLayout(
  settings: BannerSettings,
  heraldry: LiveryChoice,
  draft: BannerDraft,
  asPreset: boolean,
): BannerSettings {
  const { slot, layout } = draft
  const key = bannerSlotId(slot, heraldry)
  const presets = settings[key]?.presets ?? []
  const active = isSameLayout(layout, defaultBannerLayout(slot, heraldry)) ? null : layout
  return { ...settings, [key]: { active, presets: asPreset ? withPreset(presets, draft) : presets } }
}

/** The starting point that a saved draft has become. The preset keeps the name under which it was known. */
export function savedPoint(settings: BannerSettings, heraldry: LiveryChoice, { slot, name }: BannerDraft): string {
  const { own } = startingPoints(slot, heraldry, settings)
  return own.find(({ preset }) => preset !== undefined && isSameName(preset, name))?.value ?? CURRENT
}

function withPreset(presets: BannerPreset[], draft: BannerDraft): BannerPreset[] {
  const { layout, name } = draft
  const known = presets.find(preset => isSameName(preset.name, name))
  if (!known) return [...presets, { name: name.trim(), layout }]
  if (!updatedPreset(draft, presets))
    throw new Error(`Select ${known.name} in Preset to update it, or enter another name.`)
  return presets.map(preset => (preset === known ? { ...known, layout } : preset))
}

function isSameName(one: string, other: string): boolean {
  return one.trim().toLowerCase() === other.trim().toLowerCase()
}

function isSameLayout(one: BannerLayout, other: BannerLayout): boolean {
  return Object.keys(other).every(name => one[name as keyof BannerLayout] === other[name as keyof BannerLayout])
}
