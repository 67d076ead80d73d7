import { boolean, type Infer, record } from '../shape.ts'

/** Whether rewards of one kind are picked up by themselves. */
export const rewardOptIn = record({ collectRewards: boolean })

export type RewardOptIn = Infer<typeof rewardOptIn>
