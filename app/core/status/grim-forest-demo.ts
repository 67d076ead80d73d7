import type { GrimForestStatus } from '../../shared/grim-forest-status.ts'

/** Where a sample account stands in the Grim Forest. */
export function demoStatus(accountId: number): GrimForestStatus {
  const boss = 'minion:41230'
  const held = { bossKey: boss, bossName: boss, difficultyId: 2, consecutiveLosses: 2, dayUtc: '2026-11-24' } as const
  return {
    accountId,
    distortedEnergy: 18 + (accountId % 7),
    rotationRevision: 12,
    difficulties: [difficulty(1, 2, false, 41), difficulty(2, 3, true, 87)],
    bossLossHolds: accountId % 2 === 0 ? [held] : [],
    choicePopupHolds: [],
  }
}

function difficulty(difficultyId: 1 | 2, grimCrowns: number, isDeep: boolean, completedSlots: number) {
  const gates = { leshunDefeated: isDeep, extraHighUnlocked: isDeep }
  return { difficultyId, grimCrowns, ...gates, completedSlots, totalSlots: 403 }
}
