import type { DemonLordDifficulty } from '../../../shared/snapshot/demon-lord.ts'
import { StateLabel } from '../../pieces/state.tsx'
import { formatCount } from '../../words/figures.ts'
import { counted } from '../../words/phrases.ts'

/** What the account’s keys did to one difficulty, and whether that earns its top chest. */
export function DemonLordDamageCell({ row }: { row: DemonLordDifficulty | undefined }) {
  if (!row) {
    return (
      <span className="boss-damage">
        <span className="unread">Not read</span>
      </span>
    )
  }
  const top = row.Chests.reduce((best, chest) => (chest.RangeId > best.RangeId ? chest : best), NO_CHEST).MinDamage
  const { SpentKeys: keys, GivenDamage: damage } = row.OwnAttack ?? NO_ATTACK
  const isUsed = keys > 0 || damage > 0
  return (
    <span className="boss-damage">
      {isUsed ? (
        <span>
          {counted(keys, 'key')} · {formatCount(damage)} {keys === 1 ? 'damage' : 'total damage'}
        </span>
      ) : (
        <span className="unread">0 keys used</span>
      )}
      {isUsed && <ChestVerdict damage={damage} top={top} />}
      {top !== null && top > 0 && <small>{formatCount(top)} minimum</small>}
    </span>
  )
}

const NO_CHEST: Pick<DemonLordDifficulty['Chests'][number], 'RangeId' | 'MinDamage'> = { RangeId: -1, MinDamage: null }
const NO_ATTACK = { SpentKeys: 0, GivenDamage: 0 }

function ChestVerdict({ damage, top }: { damage: number; top: number | null }) {
  if (!top || top < 0) return <StateLabel state="idle">Top chest unverified</StateLabel>
  if (damage >= top) return <StateLabel state="done">Top chest met</StateLabel>
  return <StateLabel state="missed">Below top chest</StateLabel>
}
