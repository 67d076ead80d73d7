import { boolean, type Infer, integer, list, record } from '../shape.ts'

const hero = record({
  Id: integer,
  TypeId: integer,
  /** Stars, 1 to 6. */
  Grade: integer,
  Level: integer,
  Locked: boolean,
  InStorage: boolean,
  InBathhouse: boolean,
  /** The champion's tag in the game. */
  Marker: integer,
})

/** Every champion of the account; only a read of the roster itself carries it. */
export const rosterReading = record({ AccountId: integer, HeroCount: integer, Heroes: list(hero) })

export type RosterHeroObservation = Infer<typeof hero>
export type RosterReading = Infer<typeof rosterReading>

/** Champions in the vault or in training cannot fight. */
export function isEligible({
  InStorage,
  InBathhouse,
}: Pick<RosterHeroObservation, 'InStorage' | 'InBathhouse'>): boolean {
  return !InStorage && !InBathhouse
}
