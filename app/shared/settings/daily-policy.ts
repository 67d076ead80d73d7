import { boolean, fits, type Infer, integerIn, list, nullable, oneOf, optional, record, where } from '../shape.ts'

const glyphId = where(integerIn(7001, 7089), 'a glyph', id => id % 10 !== 0)

/** The glyphs that the glyph quest may use up, and the level of the gear that takes them. */
export const glyphPolicy = record({
  gearLevel: oneOf(0, 4, 8, 12, 16),
  materialIds: list(glyphId, { min: 1, max: 81, distinct: true }),
})

export type GlyphPolicy = Infer<typeof glyphPolicy>

export function validGlyphPolicy(value: unknown): value is GlyphPolicy {
  return fits(glyphPolicy, value)
}

/** Glyphs of one stat, of six grades; only these can be chosen. */
export function isStandardGlyph(id: number): boolean {
  return fits(glyphId, id) && id % 10 <= 6
}

const standardGlyphs = where(glyphPolicy, 'a choice of standard glyphs', ({ materialIds }) =>
  materialIds.every(isStandardGlyph),
)

export const dailyPolicy = record({
  /** The switch of the daily quests in the Run order. */
  dailyQuestsEnabled: boolean,
  /** How the daily quests begin. */
  firstObjective: oneOf('tavern-upgrade'),
  /** The switch of the Classic Arena in the Run order. */
  arenaFarmingEnabled: boolean,
  /** Approves of the advanced quest to ascend gear. */
  gearAscensionEnabled: optional(boolean),
  glyphEnabled: optional(boolean),
  glyphPolicy: optional(nullable(standardGlyphs)),
})

export type DailyPolicy = Infer<typeof dailyPolicy>

export const dailyPolicyDefaults: DailyPolicy = {
  dailyQuestsEnabled: false,
  firstObjective: 'tavern-upgrade',
  arenaFarmingEnabled: false,
}
