import {
  type QuestRewardSections,
  questRewardDefaults,
  questRewardSections,
} from '../../shared/settings/quest-rewards.ts'
import { AccountJsonStore } from './account-json-store.ts'
import { validator } from './validator.ts'

export class QuestRewardsStore extends AccountJsonStore<QuestRewardSections> {
  constructor(root: string) {
    super(root, {
      defaults: questRewardDefaults,
      validate: validator(questRewardSections, 'Invalid quest reward settings.'),
    })
  }
}
