import {
  type TagArenaHistoryRow,
  type TagArenaSettings,
  tagArenaDefaults,
  tagArenaPolicy,
  tagArenaSettings,
} from '../../shared/settings/tag-arena.ts'
import { boolean, fits, record } from '../../shared/shape.ts'
import { unreadablePolicy } from './area-rules.ts'
import { ArenaStore } from './arena-store.ts'
import { validator } from './validator.ts'

const REFUSAL = 'Invalid Tag Arena policy.'
const validateSettings = validator(tagArenaSettings, REFUSAL)
export const validatePolicy = validator(tagArenaPolicy, REFUSAL)
const switchAlone = record({ enabled: boolean })

/** The switch and the rules of the Tag Team Arena. */
export class TagArenaStore extends ArenaStore<TagArenaSettings, TagArenaHistoryRow> {
  constructor(root: string) {
    super(root, {
      defaults: tagArenaDefaults,
      validate: validateSettings,
      unreadable: unreadablePolicy('TAG_ARENA'),
      history: { key: 'attemptId', mismatch: 'Tag Arena history account mismatch.' },
    })
  }

  /** Sets either the switch or all of the rules, and leaves the other as it is. */
  update(accountId: number, value: unknown): TagArenaSettings {
    const current = this.settings(accountId)
    const changed = fits(switchAlone, value)
      ? { ...current, ...value }
      : { ...validatePolicy(value), enabled: current.enabled }
    return this.save(accountId, changed)
  }
}
