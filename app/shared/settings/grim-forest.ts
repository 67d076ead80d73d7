import { boolean, type Infer, oneOf, record } from '../shape.ts'
import { difficulty, HARD } from './difficulty.ts'

export const grimForestPolicy = record({
  /** The area's switch in the Run order. */
  enabled: boolean,
  /** The difficulty taken first. */
  preferredDifficulty: difficulty,
  /** Favours open crown defenders and the shortest known ways to the remaining Grim Crowns. */
  prioritizeGrimCrowns: boolean,
  mimicsEnabled: boolean,
  /** Fights Phrygius, for damage milestones only. */
  treasureGoblinsEnabled: boolean,
  areaBossesEnabled: boolean,
  /** Fights Leshun once three Grim Crowns are seen on that difficulty. */
  finalBossEnabled: boolean,
  /** Fights the Extra High zone once Leshun is beaten on that difficulty. */
  extraHighZoneEnabled: boolean,
  vendorGoldEnabled: boolean,
  vendorCoinsEnabled: boolean,
  championPickPriority: oneOf('first-five', 'highest-power', 'highest-crit-rate'),
})

export type GrimForestPolicy = Infer<typeof grimForestPolicy>

export const grimForestDefaults: GrimForestPolicy = {
  enabled: false,
  preferredDifficulty: HARD,
  prioritizeGrimCrowns: false,
  mimicsEnabled: false,
  treasureGoblinsEnabled: false,
  areaBossesEnabled: false,
  finalBossEnabled: false,
  extraHighZoneEnabled: false,
  vendorGoldEnabled: true,
  vendorCoinsEnabled: true,
  championPickPriority: 'first-five',
}
