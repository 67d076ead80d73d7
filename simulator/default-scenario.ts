import type { Scenario } from './scenario.ts'

/** Five accounts, each on its own client, with a day's work before them. One is being played by its owner. */
export const defaultScenario: Scenario = {
  clients: {
    // The game greets with an offer now and then.
    4108: { account: 31_204_417, screens: ['VillageContext', 'VillageHUDContext', 'HeroOfferOverlayContext'] },
    6932: { account: 48_310_962 },
    9216: { account: 52_077_381 },
    11740: { account: 60_915_204 },
    15384: { account: 71_338_650 },
  },
  accounts: {
    31204417: { name: 'Tamsin', level: 92, pace: 'quiet', champions: 940 },
    48310962: { name: 'Oskar', level: 81, pace: 'quiet', champions: 720 },
    52077381: { name: 'Little Wren', level: 64, pace: 'lively', champions: 430 },
    60915204: { name: 'Bramble', level: 58, pace: 'quiet', champions: 365 },
    71338650: { name: 'Second Oskar', level: 43, pace: 'quiet', champions: 180 },
  },
  // Slow enough to be followed.
  stepMs: 1000,
}
