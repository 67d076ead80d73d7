import type { Chance } from './chance.ts'

/** The Grim Forest of one account: Normal, then Hard. */
export interface GrimForest {
  rotation: number
  /** Whether a battle waits where the account has just uncovered its way. */
  isMet: boolean
  difficulties: { grimCrowns: number; leshunDefeated: boolean; extraHighUnlocked: boolean; completedSlots: number }[]
}

/** The Cursed City of one account: Normal, then Hard. */
export interface CursedCity {
  rotation: number
  difficulties: { cleared: number; open: number; eclipseKeys: number; amiusCleared: boolean }[]
}

export function createGrimForest(chance: Chance): GrimForest {
  return {
    rotation: 12,
    isMet: false,
    difficulties: [403, 160].map(furthest => {
      const completedSlots = chance.between(0, furthest)
      const isDeep = completedSlots > 80
      return {
        grimCrowns: chance.between(0, 3),
        leshunDefeated: isDeep,
        extraHighUnlocked: isDeep,
        completedSlots,
      }
    }),
  }
}

export function createCursedCity(chance: Chance): CursedCity {
  return {
    rotation: 31,
    difficulties: [90, 40].map(furthest => {
      const cleared = chance.between(0, furthest)
      return { cleared, open: chance.between(1, 6), eclipseKeys: Math.floor(cleared / 30), amiusCleared: false }
    }),
  }
}
