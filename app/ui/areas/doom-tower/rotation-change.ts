import { useState } from 'react'
import type { DoomTowerState } from '../../../shared/snapshot/doom-tower.ts'

/** The last change of the tower’s rotation since the editor was opened. */
export function useRotationChange(tower: DoomTowerState | null): { from: string; to: string } | null {
  const [seen, setSeen] = useState<{ label: string | null; from: string | null }>({ label: null, from: null })
  const label = tower && rotationLabel(tower)
  if (label && label !== seen.label) setSeen({ label, from: seen.label })
  return seen.label && seen.from ? { from: seen.from, to: seen.label } : null
}

function rotationLabel({ StaticRotationId, UserRotationId, RegionTypeId }: DoomTowerState): string | null {
  if (StaticRotationId === null) return null
  return `static ${StaticRotationId} · user ${UserRotationId ?? '?'} · region ${RegionTypeId ?? '?'}`
}
