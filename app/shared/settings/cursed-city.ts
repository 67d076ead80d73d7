import { boolean, type Infer, record } from '../shape.ts'
import { difficulty, HARD } from './difficulty.ts'

export const cursedCityPolicy = record({
  /** The area's switch in the Run order. */
  enabled: boolean,
  /** The difficulty taken first. */
  preferredDifficulty: difficulty,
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
