import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type RewardOptIn, rewardOptIn } from '../../shared/settings/reward-opt-in.ts'
import { writePatiently } from '../files/durable-file.ts'
import { ParsedFile } from '../files/file-cache.ts'
import { validator } from './validator.ts'

const validate = validator(rewardOptIn, 'Invalid playtime reward settings.')

/** One switch for all accounts; on until it is switched off. */
export class PlaytimeRewardsStore {
  readonly #file: ParsedFile<RewardOptIn>

  constructor(root: string) {
    const path = join(root, 'settings.json')
    this.#file = new ParsedFile(path, () => validate(JSON.parse(readFileSync(path, 'utf8'))))
  }

  collectRewards(): boolean {
    return this.#file.read()?.collectRewards ?? true
  }

  save(value: unknown): RewardOptIn {
    const settings = validate(value)
    writePatiently(this.#file.path, JSON.stringify(settings))
    return settings
  }
}
