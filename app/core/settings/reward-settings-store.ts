import { type RewardOptIn, rewardOptIn } from '../../shared/settings/reward-opt-in.ts'
import { AccountJsonStore } from './account-json-store.ts'
import { validator } from './validator.ts'

/** Whether each account collects one kind of rewards; there is one such store for each kind. */
export class AccountRewardSettingsStore extends AccountJsonStore<RewardOptIn> {
  constructor(root: string) {
    super(root, {
      defaults: { collectRewards: false },
      validate: validator(rewardOptIn, 'Invalid reward collection settings.'),
    })
  }
}
