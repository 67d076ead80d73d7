import type { PausePreset } from '../../shared/requests.ts'
import { isRecord } from '../../shared/shape.ts'
import { LIVERY_CHOICES, type LiveryChoice, liveryKeyOrKeep } from '../look/heraldry.ts'

export const PAUSE_PRESETS = [5, 15, 30, 60, 'until-resumed'] as const satisfies PausePreset[]
export const PALETTES = ['medieval', 'original'] as const

/** How the operator likes the window. Kept by the window itself, not by the core. */
export interface UiPreferences {
  heraldry: LiveryChoice
  /** By account id; an entry outweighs `heraldry`. */
  accountHeraldry: Record<string, LiveryChoice>
  palette: (typeof PALETTES)[number]
  reducedMotion: boolean
  /** How long the Pause of an account lasts */
  pausePreset: PausePreset
}

const UI_PREFERENCES_KEY = 'corva-ui-preferences'

let current: UiPreferences | undefined

export function currentUiPreferences(): UiPreferences {
  current ??= readUiPreferences()
  return current
}

/** They hold for this page even when they cannot be stored. */
export function saveUiPreferences(preferences: UiPreferences): void {
  current = preferences
  try {
    localStorage.setItem(UI_PREFERENCES_KEY, JSON.stringify(preferences))
  } catch (failure) {
    console.warn('The preferences could not be stored.', failure)
  }
}

/** Whatever is missing or unknown is as it would be at first. */
export function readUiPreferences(storage?: Pick<Storage, 'getItem'>): UiPreferences {
  // Reaching for the storage can fail already.
  const stored = parse(() => (storage ?? localStorage).getItem(UI_PREFERENCES_KEY))
  return {
    heraldry: liveryKeyOrKeep(stored.heraldry),
    accountHeraldry: usableHeraldry(stored.accountHeraldry),
    palette: PALETTES.find(palette => palette === stored.palette) ?? 'medieval',
    reducedMotion: stored.reducedMotion === true,
    pausePreset: PAUSE_PRESETS.find(preset => preset === stored.pausePreset) ?? 'until-resumed',
  }
}

function parse(read: () => string | null): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(read() ?? 'null')
    return isRecord(stored) ? stored : {}
  } catch {
    return {}
  }
}

function usableHeraldry(stored: unknown): Record<string, LiveryChoice> {
  const entries = isRecord(stored) ? Object.entries(stored) : []
  const usable = entries.filter(([id, livery]) => isAccountId(id) && LIVERY_CHOICES.includes(livery as LiveryChoice))
  return Object.fromEntries(usable) as Record<string, LiveryChoice>
}

function isAccountId(text: string): boolean {
  return Number.isSafeInteger(Number(text)) && String(Number(text)) === text
}

/** The account’s own choice, if it has one. */
export function accountHeraldryOf(preferences: UiPreferences, accountId: number | null): LiveryChoice | null {
  return accountId === null ? null : (preferences.accountHeraldry[accountId] ?? null)
}

export function effectiveHeraldry(preferences: UiPreferences, accountId: number | null): LiveryChoice {
  return accountHeraldryOf(preferences, accountId) ?? preferences.heraldry
}

/** With null the account follows the window again. */
export function withAccountHeraldry(
  preferences: UiPreferences,
  accountId: number,
  livery: LiveryChoice | null,
): UiPreferences {
  const { [accountId]: _, ...others } = preferences.accountHeraldry
  return { ...preferences, accountHeraldry: livery === null ? others : { ...others, [accountId]: livery } }
}
