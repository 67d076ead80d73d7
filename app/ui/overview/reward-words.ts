import type { ActionRun } from '../../shared/action-runs.ts'
import type { PlaytimeRewards } from '../../shared/snapshot/snapshot.ts'
import { DAY_MS, instantOf, lastMidnight } from '../../shared/time.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import { formatCountdown } from '../words/figures.ts'

/** Whether the day’s login reward is proven to be collected. */
export function loyaltyRewardStatus({ identity, sessionId }: Client, runs: ActionRun[], now: number): string {
  const line = `loyalty: settled serverDay=${lastMidnight(now) / DAY_MS}`
  const looks = identity ? runs.filter(run => run.action === 'loyalty-reward') : []
  const isProof = ({ status, finishedAt, output }: ActionRun) => {
    const endedAt = instantOf(finishedAt)
    return (
      status === 'succeeded' && endedAt >= lastMidnight(now) && endedAt <= now && output.split(/\r?\n/).includes(line)
    )
  }
  if (looks.some(isProof)) return 'Collected'
  const isChecking = looks.some(run => run.status === 'running' && run.sessionId === sessionId)
  return isChecking ? 'Checking…' : 'Not confirmed'
}

export function playtimeCountdownText(rewards: PlaytimeRewards, now: number, isFresh: boolean): string {
  const { Collected, Total, AllUnlockAtUtc, ResetAtUtc } = rewards
  if (Collected === Total) return 'All collected'
  if (!isFresh) return 'Countdown unavailable'
  const unlocksAt = instantOf(AllUnlockAtUtc)
  if (unlocksAt >= instantOf(ResetAtUtc)) return 'Resets before all unlock'
  return unlocksAt <= now ? 'All unlocked' : `${formatCountdown(unlocksAt - now)} until all unlock`
}
