import { type Infer, integerIn, nullable, record } from '../shape.ts'
import { teamPreset } from './demon-lord.ts'

/** Null for a boss that is not set up. */
export const weeklyClanBossSettings = record({
  hydra: nullable(record({ difficulty: integerIn(0, 3), presetId: teamPreset })),
  chimera: nullable(record({ difficulty: integerIn(1, 6), presetId: teamPreset })),
})

export type WeeklyClanBossSettings = Infer<typeof weeklyClanBossSettings>

export const weeklyClanBossDefaults: WeeklyClanBossSettings = { hydra: null, chimera: null }
