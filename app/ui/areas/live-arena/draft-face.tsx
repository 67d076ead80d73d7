import './draft-face.css'
import { memo } from 'react'
import { Portrait } from '../../pieces/portrait.tsx'
import { isVaulted, type RosterHero, vaultNote } from './draft-pool.ts'
import { useHeroPortrait } from './hero-portraits.ts'

interface DraftFaceProps {
  /** Absent when the roster lacks the champion */
  hero: RosterHero | undefined
  name: string
  grade: number | null
  /** It stands for a pick, which nobody in a vault can be. */
  plain?: boolean
}

/** A champion of the account, with the game’s picture as soon as it is there. */
export const DraftFace = memo(function DraftFace({ hero, name, grade, plain = false }: DraftFaceProps) {
  const typeId = hero?.TypeId ?? 0
  const src = useHeroPortrait(typeId)
  const note = hero && !plain && isVaulted(hero) ? vaultNote(hero) : null
  return (
    <span className="face" data-vaulted={note !== null || undefined}>
      <Portrait typeId={typeId} grade={grade} src={src} title={note ? `${name} — ${note}` : name} />
      {note && (
        <span className="vault-badge" role="img" aria-label={note} title={note}>
          !
        </span>
      )}
    </span>
  )
})

/** The number of the slot that picks this champion */
export function SlotFlag({ slot }: { slot: number }) {
  return (
    <i className="slot-flag" title={`Slot ${slot}`}>
      {slot}
    </i>
  )
}
