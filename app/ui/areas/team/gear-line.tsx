import './team-gear.css'
import type { GearSquad, HeroTypes } from '../../../shared/squad-gear.ts'
import { Portrait } from '../../pieces/portrait.tsx'
import { heroName } from '../../words/squads.ts'
import { useChampions } from '../champions.ts'

/** How many artifacts a champion can wear */
const PIECES = 9

interface GearLineProps {
  /** Null while the game has not shown the team */
  heroIds: number[] | null
  heroTypes: HeroTypes
  squad: GearSquad | undefined
}

/** Who wears the squad’s gear, piece by piece. */
export function GearLine({ heroIds, heroTypes, squad }: GearLineProps) {
  const { nameOf, gradeOf } = useChampions()
  if (!heroIds?.length) return null
  return (
    <ul className="gear-line" aria-label="Team">
      {heroIds.map(heroId => {
        const typeId = heroTypes[heroId] ?? 0
        const pieces = squad?.members.find(member => member.heroId === heroId)?.artifactIds.length ?? 0
        return (
          <li key={heroId} data-bare={(squad && pieces === 0) || undefined}>
            <Portrait typeId={typeId} grade={gradeOf(typeId)} />
            {squad && (
              <span className="gear-pieces">
                {Array.from({ length: PIECES }, (_, piece) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: pieces have no identity but their place
                  <i key={piece} data-worn={piece < pieces || undefined} />
                ))}
              </span>
            )}
            <span>{heroName(heroId, heroTypes, nameOf)}</span>
          </li>
        )
      })}
    </ul>
  )
}
