import { HARD } from '../../shared/settings/difficulty.ts'
import { type GrimForestPolicy, grimForestDefaults, grimForestPolicy } from '../../shared/settings/grim-forest.ts'
import { PublishedPolicyStore } from './published-policy-store.ts'
import { validator } from './validator.ts'

const REFUSAL = 'Invalid Grim Forest policy.'

/** The engine, its observer included, reads the policy in this folder and keeps its own ledgers there. */
export class GrimForestStore extends PublishedPolicyStore<GrimForestPolicy> {
  constructor(root: string) {
    super(root, {
      area: 'GRIM_FOREST',
      refusal: REFUSAL,
      stamp: 'optional',
      defaults: grimForestDefaults,
      validate: validator(grimForestPolicy, REFUSAL),
      migrate: withLaterChoices,
    })
  }
}

/** Earlier versions bought with both currencies, and had fewer choices. */
function withLaterChoices(stored: Record<string, unknown>): unknown {
  const choosesCurrency = Object.hasOwn(stored, 'vendorGoldEnabled') || Object.hasOwn(stored, 'vendorCoinsEnabled')
  return {
    preferredDifficulty: HARD,
    prioritizeGrimCrowns: false,
    championPickPriority: 'first-five',
    ...(choosesCurrency ? {} : { vendorGoldEnabled: true, vendorCoinsEnabled: true }),
    ...stored,
  }
}
