import { glyphPolicy } from '../../shared/settings/daily-policy.ts'

export const GLYPH_TYPES = ['HP', 'HP%', 'ATK', 'ATK%', 'DEF', 'DEF%', 'SPD', 'RES', 'ACC'] as const

export type GlyphType = (typeof GLYPH_TYPES)[number]

/** The gear levels at which a Glyph may be applied. */
export const GLYPH_GEAR_LEVELS = glyphPolicy.members.gearLevel.choices

/** One standard Glyph: `id` names its material in the game. */
interface GlyphMaterial {
  id: number
  type: GlyphType
  rank: number
}

/** By rising rank. */
export function glyphMaterialsOf(type: GlyphType): GlyphMaterial[] {
  const first = 7000 + 10 * GLYPH_TYPES.indexOf(type)
  return [1, 2, 3, 4, 5, 6].map(rank => ({ id: first + rank, type, rank }))
}

export const GLYPH_BY_MATERIAL = new Map(GLYPH_TYPES.flatMap(glyphMaterialsOf).map(glyph => [glyph.id, glyph]))

/** Such as "SPD · 6★". */
export function glyphLabel(materialId: number): string {
  const glyph = GLYPH_BY_MATERIAL.get(materialId)
  return glyph ? `${glyph.type} · ${glyph.rank}★` : `Glyph ${materialId}`
}
