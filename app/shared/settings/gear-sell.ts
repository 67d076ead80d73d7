/** Whether new gear is sold after fights, and by which sell setup. Without a valid file all the rest is empty. */
export interface GearSellPolicy {
  enabled: boolean
  fileName: string | null
  /** Where the file was imported from. */
  sourcePath: string | null
  version: number | null
  exportedAt: string | null
  setsCount: number
  factionsCount: number
  ruleCount: number
  loadedAt: string | null
  hasValidFile: boolean
}

export const gearSellDefaults: GearSellPolicy = {
  enabled: false,
  fileName: null,
  sourcePath: null,
  version: null,
  exportedAt: null,
  setsCount: 0,
  factionsCount: 0,
  ruleCount: 0,
  loadedAt: null,
  hasValidFile: false,
}

/** One piece of gear that was sold or kept. */
export interface GearSellHistoryRow {
  /** When the run that decided it finished. */
  at: string
  id: number
  location: 'inbox' | 'storage'
  rankId: number
  rarity: number | string
  slot: number | string
  primary: unknown
  secondaries: unknown[]
  sellPrice: number
  sold: boolean
  reason: string
}

export interface GearSellFileChoice {
  canceled: boolean
  settings: GearSellPolicy
}
