import './portrait.css'
import { championFamilyBase } from '../../shared/champions.ts'

interface PortraitProps {
  typeId: number
  /** From 1, common, to 6, mythical; null when no table tells. */
  grade: number | null
  /** The game’s own picture */
  src?: string
  title?: string
  /** Never gets to fight: struck out. */
  isBanned?: boolean
}

/**
 * A champion in the frame of its rank, as large as `--portrait`. Without the game’s picture a drawn head stands there,
 * always the same one. It says nothing to a screen reader: the name stands beside it.
 */
export function Portrait({ typeId, grade, src, title, isBanned }: PortraitProps) {
  return (
    <span className="portrait" data-grade={grade} data-banned={isBanned || undefined} title={title} aria-hidden="true">
      {src ? (
        <img src={src} alt="" loading="lazy" decoding="async" draggable={false} />
      ) : (
        <i data-head={headOf(typeId)} />
      )}
    </span>
  )
}

/** How many heads stand in look/heads.css */
const HEADS = 44

export function headOf(typeId: number): number {
  return Math.floor(championFamilyBase(typeId) / 10) % HEADS
}
