import { boolean, type Infer, oneOf, record } from '../shape.ts'

const NORMAL = 1
const HARD = 2

export const cursedCityPolicy = record({
  /** The area's switch in the Run order. */
  enabled: boolean,
  /** The difficulty taken first. */
  preferredDifficulty: oneOf(NORMAL, HARD),
  /** Fights Amius when three Eclipse Keys have opened the Eclipse Tower. */
  amiusEnabled: boolean,
  /** Favours the shortest ways to Eclipse Keys, whose stages need `doubleBossEnabled`. */
  prioritizeEclipseKeys: boolean,
  doubleBossEnabled: boolean,
  cobblemarketEnabled: boolean,
  deadriseEnabled: boolean,
  plagueholmeEnabled: boolean,
  soulcrossEnabled: boolean,
})

export type CursedCityPolicy = Infer<typeof cursedCityPolicy>

export const cursedCityDefaults: CursedCityPolicy = {
  enabled: false,
  preferredDifficulty: HARD,
  amiusEnabled: false,
  prioritizeEclipseKeys: false,
  doubleBossEnabled: false,
  cobblemarketEnabled: true,
  deadriseEnabled: true,
  plagueholmeEnabled: true,
  soulcrossEnabled: true,
}
