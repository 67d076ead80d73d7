import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeDurably } from '../app/core/files/durable-file.ts'
import { stamp } from '../app/shared/time.ts'

/** A fight as the engine remembers it; only what a review needs to know. */
interface Fight {
  HoldCleared?: boolean
  Result: { Difficulty: number; TargetMet: boolean; Reviewed: boolean } | null
}

/** Marks the newest low damage on a difficulty as reviewed; false when none waits for that. */
export function reviewLowDamage(folder: string, accountId: number, difficulty: number, now: number): boolean {
  const file = join(folder, `${accountId}.demon-lord-fights.json`)
  const fights: Fight[] = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : []
  const missed = fights.findLast(({ HoldCleared, Result }) => {
    return !HoldCleared && Result?.Difficulty === difficulty && !Result.TargetMet && !Result.Reviewed
  })
  if (!missed?.Result) return false
  missed.Result.Reviewed = true
  writeDurably(file, JSON.stringify(fights))
  const review = { accountId, difficulty, reviewedAtUtc: stamp(now) }
  writeDurably(join(folder, `${accountId}.demon-lord-review.json`), JSON.stringify(review))
  return true
}
