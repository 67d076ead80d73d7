/** The types of the resources that something is paid with. All types and their names stand in `resource-names.json`. */
export const resource = {
  energy: 1,
  silver: 2,
  classicToken: 3,
  gem: 4,
  tagToken: 6,
  liveToken: 7,
  demonLordKey: 300,
  battleTicket: 400,
  doomTowerGoldKey: 700,
  doomTowerSilverKey: 701,
  fortressKey: 1101,
  cursedCityKey: 1301,
  distortedEnergy: 10_000,
} as const

/** The keys of the Faction Wars, one for each crypt. */
export const CRYPT_KEYS: readonly number[] = Array.from({ length: 16 }, (_, crypt) => 501 + crypt)

/** What the Vendor of the Grim Forest takes. */
export const FOREST_CURRENCIES: readonly number[] = [10_101, 10_102, 10_201, 10_202]
