import {
  type DungeonReplayPolicy,
  dungeonReplayDefaults,
  dungeonReplayPolicy,
} from '../../shared/settings/dungeon-replay.ts'
import { fits, INT32_MAX, integerIn, partOf } from '../../shared/shape.ts'
import { instantOf } from '../../shared/time.ts'
import { BattleLedger, battleResult, type ReplayedBattle } from './battle-ledger.ts'
import { EngineLedger } from './engine-ledger.ts'
import { PartialSettingsStore } from './partial-settings-store.ts'
import { validator } from './validator.ts'

const REFUSAL = 'Invalid dungeon settings for this account.'

const questId = integerIn(1, INT32_MAX)

interface DungeonBattle extends ReplayedBattle {
  settled?: boolean
  retired?: boolean
  finish?: { battleId: string; stageId: number; result: number } | null
}

interface PotionLedger {
  accountId: number
  state: number
  target: { quest: { id: number; deadlineUtc: string } }
}

/** The potion quest for which the engine mixed last. */
export interface PendingPotion {
  id: number
  /** In milliseconds; not a number when the engine wrote no time. */
  deadline: number
}

export class DungeonReplayStore extends PartialSettingsStore<DungeonReplayPolicy> {
  readonly #battles: BattleLedger<DungeonBattle>
  readonly #potion: EngineLedger<PotionLedger>

  constructor(root: string) {
    super(root, {
      stamp: { refusal: () => REFUSAL },
      defaults: dungeonReplayDefaults,
      validate: validator(dungeonReplayPolicy, REFUSAL),
      migrate: stored => ({ potionMix: null, ...stored }),
      update: partOf(dungeonReplayPolicy),
      updateRefusal: 'Invalid dungeon settings update.',
    })
    this.#battles = new BattleLedger(root)
    this.#potion = new EngineLedger(root, '.potion.json', { maxBytes: 4096 })
  }

  /** Whether a battle of today has ended and still has to be read back. */
  pendingFinish(accountId: number, now: number): boolean {
    return this.#battles.hasPendingFinish(accountId, now, ({ settled, retired, finish }) => {
      return settled !== true && retired !== true && fits(battleResult, finish?.result)
    })
  }

  pendingPotion(accountId: number): PendingPotion | null {
    return this.#potion.ask(accountId, ({ accountId: owner, state, target: { quest } }) => {
      const open =
        owner === accountId && state === 0 && fits(questId, quest.id) && typeof quest.deadlineUtc === 'string'
      return open ? { id: quest.id, deadline: instantOf(quest.deadlineUtc) } : null
    })
  }
}
