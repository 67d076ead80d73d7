import type { ActionRun } from '../../../shared/action-runs.ts'
import { instantOf } from '../../../shared/time.ts'
import type { DemonLordStore } from '../../settings/demon-lord-store.ts'

interface HoldFacts {
  store: Pick<DemonLordStore, 'readDemonLordHold' | 'readDemonLordReview'>
  accountId: number
  /** Since the account was started. */
  runs: readonly ActionRun[]
  /** Several keys add up to one target. */
  isCumulative: boolean
}

/** Whether a key missed its damage, so that the operator has to look at it before another one is spent. */
export function demonLordDamageHold({ store, accountId, runs, isCumulative }: HoldFacts): boolean {
  try {
    const isHeld = store.readDemonLordHold(accountId) !== null
    if (isCumulative) return false
    if (isHeld) return true
  } catch {
    // What can't be read may tell of a miss.
    return true
  }
  return runs.some(run => {
    const difficulty = missedDifficulty(run)
    if (difficulty === null) return false
    const reviewedAt = store.readDemonLordReview(accountId, difficulty)
    return !(reviewedAt !== null && reviewedAt > instantOf(run.finishedAt ?? run.startedAt))
  })
}

function missedDifficulty({ action, status, outcome }: Readonly<ActionRun>): number | null {
  const isFight = action === 'demon-lord-daily' || action === 'demon-lord-fight'
  if (!isFight || status !== 'succeeded' || outcome?.action !== action || !('result' in outcome)) return null
  const { targetMet, cumulativeDamage, difficulty } = outcome.result
  return !targetMet && cumulativeDamage === undefined ? difficulty : null
}
