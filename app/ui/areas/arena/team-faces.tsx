import './arena.css'
import { Portrait } from '../../pieces/portrait.tsx'
import { useChampions } from '../champions.ts'

/** Who is in a saved team. Its name stands beside it. */
export function TeamFaces({ typeIds }: { typeIds: number[] }) {
  const { nameOf, gradeOf } = useChampions()
  return (
    <span className="team-faces">
      {typeIds.map((typeId, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a team may have a champion twice
        <Portrait key={place} typeId={typeId} grade={gradeOf(typeId)} title={nameOf(typeId)} />
      ))}
    </span>
  )
}
