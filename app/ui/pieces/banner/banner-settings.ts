import { LIVERY_CHOICES } from '../../look/heraldry.ts'
import { BANNER_ARTWORK, BANNER_SLOTS, type BannerLayout, bannerSlotId, RUN_ORDER_SLOT } from './banner-art.ts'

export interface BannerPreset {
  name: string
  layout: BannerLayout
}

/** By storage slot. An active layout of null is the slot’s default, like a slot that is not there. */
export type BannerSettings = Partial<Record<string, { active: BannerLayout | null; presets: BannerPreset[] }>>

const BANNER_SETTINGS_KEY = 'corva-banner-settings'

const STORED_BANNER_SLOTS = [
  ...BANNER_SLOTS.map(({ id }) => id),
  ...LIVERY_CHOICES.map(livery => bannerSlotId(RUN_ORDER_SLOT, livery)),
]

/** Never fails: what is stored and cannot be used counts as not set. */
export function loadBannerSettings(storage?: Storage): BannerSettings {
  try {
    // Reaching for the storage can fail already.
    const stored = JSON.parse((storage ?? localStorage).getItem(BANNER_SETTINGS_KEY) ?? 'null')
    const settings: BannerSettings = {}
    for (const slot of STORED_BANNER_SLOTS) {
      // Account Settings had another name once.
      const entry = stored[slot] ?? (slot === 'account-settings' ? stored['reward-collection'] : undefined)
      const usable = usableEntry(entry)
      if (usable) settings[slot] = usable
    }
    return settings
  } catch {
    return {}
  }
}

/** A full or closed storage is the caller’s to report. */
export function saveBannerSettings(settings: BannerSettings, storage: Storage = localStorage) {
  storage.setItem(BANNER_SETTINGS_KEY, JSON.stringify(settings))
}

export function validBannerLayout(value: unknown): BannerLayout | undefined {
  const { artwork, x, y, zoom, fade } = (value ?? {}) as Record<keyof BannerLayout, unknown>
  if (artwork !== null && !isBannerArtworkId(artwork)) return undefined
  if (!isWithin(x, 0, 100) || !isWithin(y, 0, 100) || !isWithin(zoom, 100, 250) || !isWithin(fade, 0, 100))
    return undefined
  return { artwork, x, y, zoom, fade }
}

export function isBannerArtworkId(value: unknown): value is string {
  if (typeof value !== 'string') return false
  return /^local\/[0-9a-f]{64}\.(jpg|png|webp)$/.test(value) || BANNER_ARTWORK.some(({ id }) => id === value)
}

function usableEntry(entry: { active?: unknown; presets?: unknown } | null | undefined) {
  if (!Array.isArray(entry?.presets)) return undefined
  const active = entry.active === null ? null : validBannerLayout(entry.active)
  if (active === undefined) return undefined
  return { active, presets: entry.presets.flatMap(usablePreset) }
}

function usablePreset(preset: { name?: unknown; layout?: unknown } | null): BannerPreset[] {
  const layout = validBannerLayout(preset?.layout)
  const name = preset?.name
  return layout && typeof name === 'string' && name.length >= 1 && name.length <= 60 ? [{ name, layout }] : []
}

function isWithin(value: unknown, min: number, max: number): value is number {
  return Number.isInteger(value) && (value as number) >= min && (value as number) <= max
}
