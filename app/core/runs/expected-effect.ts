/** What the game showed when an operation was reserved, by the names of its balances and counts. */
export type Baseline = Record<string, number>

/** A value when the operation was reserved, and the one that shows its effect. */
export interface Change {
  before: number
  after: number
}

interface TokenChange extends Change {
  field: 'ClassicTokens' | 'TagTokens'
  /** Reserved at zero, with refills to take: any token that appears is progress. */
  allowIncrease: boolean
}

export interface ResourceChange extends Change {
  id: number
  /** A step of the Grim Forest that may cost nothing. */
  allowZeroDebit?: boolean
}

export interface TowerRotation {
  staticRotationId: number | null
  userRotationId: number | null
  regionTypeId: number | null
}

/** What a later sample shows when an operation took effect. Each action has its own members. */
export interface ExpectedEffect {
  questId?: number
  prototypeId?: number
  /** At least so many points of the quest. */
  points?: number
  /** A finished quest counts, whatever its points. */
  complete?: boolean
  tokens?: TokenChange
  resource?: ResourceChange
  energy?: Change
  rotation?: TowerRotation
  /** Passed floors of one difficulty of the Doom Tower. */
  floors?: Change & { difficultyId: number }
  /** Difficulties of the Demon Lord with chests to claim. */
  pendingChests?: Change
  /** Start of the Demon Lord's period. */
  periodId?: string
  difficultyId?: number
  /** The Demon Lord's own counter of the difficulty, or any number of the snapshot by its dotted path. */
  revision?: number | (Change & { field: string })
  ownAttack?: { spentBefore: number; spentAfter: number; damageBefore: number; damageAfter: number }
}
