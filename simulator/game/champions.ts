import { isEligible } from '../../app/shared/snapshot/roster.ts'
import type { RosterHeroObservation } from '../../app/shared/snapshot/snapshot.ts'
import type { Chance } from './chance.ts'

/** Champion families stand ten type ids apart; the ids between are the variants of one family. */
const FAMILIES = 820
const TAGS = [0, 0, 0, 1, 100, 101, 102, 200, 201, 202, 203, 300, 301]

/** The type id of any family. */
export function anyFamily(chance: Chance): number {
  return 10 * chance.between(1, FAMILIES)
}

/** The roster of an account that has been played for years: a few dozen champions at the top, many behind them. */
export function createChampions(chance: Chance, count: number): RosterHeroObservation[] {
  const champions: RosterHeroObservation[] = []
  let id = chance.between(100, 5000)
  for (let index = 0; index < count; index++) {
    const isTrained = index < count / 8
    const grade = isTrained ? 6 : chance.between(1, 5)
    champions.push({
      Id: id,
      TypeId: anyFamily(chance) + (isTrained ? 6 : 0),
      Grade: grade,
      Level: isTrained ? 60 : chance.between(1, grade * 10),
      Locked: isTrained,
      InStorage: !isTrained && chance.happens(0.6),
      InBathhouse: false,
      Marker: isTrained ? chance.oneOf(TAGS) : 0,
    })
    id += chance.between(1, 900)
  }
  return champions
}

/** A champion as it comes out of a shard; its id is higher than that of the newest. */
export function createChampion(chance: Chance, newestId: number): RosterHeroObservation {
  return {
    Id: newestId + chance.between(1, 900),
    TypeId: anyFamily(chance),
    Grade: chance.between(1, 3),
    Level: 1,
    Locked: false,
    InStorage: false,
    InBathhouse: false,
    Marker: 0,
  }
}

/** The champions that can fight, strongest first. */
export function fighters(champions: readonly RosterHeroObservation[]): RosterHeroObservation[] {
  return champions.filter(isEligible).sort((a, b) => b.Grade - a.Grade || b.Level - a.Level || a.Id - b.Id)
}
