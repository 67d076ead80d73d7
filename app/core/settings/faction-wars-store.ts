import { type FactionWarsPolicy, factionWarsDefaults, factionWarsPolicy } from '../../shared/settings/faction-wars.ts'
import { fits, partOf } from '../../shared/shape.ts'
import { BattleLedger, battleResult, type ReplayedBattle } from './battle-ledger.ts'
import { PartialSettingsStore } from './partial-settings-store.ts'
import { validator } from './validator.ts'

const REFUSAL = 'Invalid Faction Wars policy for this account.'

interface CryptBattle extends ReplayedBattle {
  baseline?: { accountId: number } | null
  settlement?: unknown
  retiredKeys?: unknown
  finish?: { battleId: string; stageId: number; resultType: number } | null
}

export class FactionWarsStore extends PartialSettingsStore<FactionWarsPolicy> {
  readonly #battles: BattleLedger<CryptBattle>

  constructor(root: string) {
    super(root, {
      stamp: { refusal: () => REFUSAL },
      defaults: factionWarsDefaults,
      validate: validator(factionWarsPolicy, REFUSAL),
      update: partOf(factionWarsPolicy),
      updateRefusal: 'Invalid Faction Wars policy update.',
    })
    this.#battles = new BattleLedger(root)
  }

  /** Whether a battle of today has ended and still has to be read back. */
  pendingFinish(accountId: number, now: number): boolean {
    return this.#battles.hasPendingFinish(accountId, now, ({ baseline, settlement, retiredKeys, finish }) => {
      const open = (settlement ?? retiredKeys ?? null) === null
      return open && baseline?.accountId === accountId && fits(battleResult, finish?.resultType)
    })
  }
}
