import assert from 'node:assert/strict'
import { globSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { type PolicyName, type PolicyRecords, requests } from '../../shared/requests.ts'
import { classicArenaDefaults } from '../../shared/settings/classic-arena.ts'
import { cursedCityDefaults } from '../../shared/settings/cursed-city.ts'
import { dailyPolicyDefaults } from '../../shared/settings/daily-policy.ts'
import { demonLordDefaults } from '../../shared/settings/demon-lord.ts'
import { doomTowerDefaults } from '../../shared/settings/doom-tower.ts'
import { dungeonReplayDefaults } from '../../shared/settings/dungeon-replay.ts'
import { factionWarsDefaults } from '../../shared/settings/faction-wars.ts'
import { forgeDefaults } from '../../shared/settings/forge.ts'
import { gearSellDefaults } from '../../shared/settings/gear-sell.ts'
import { grimForestDefaults } from '../../shared/settings/grim-forest.ts'
import { ironTwinsDefaults } from '../../shared/settings/iron-twins.ts'
import { liveArenaDefaults } from '../../shared/settings/live-arena.ts'
import { questRewardDefaults } from '../../shared/settings/quest-rewards.ts'
import { tagArenaDefaults } from '../../shared/settings/tag-arena.ts'

const ui = join(import.meta.dirname, '..')

/** Every word in the window's code below these places. */
function wordsIn(...places: string[]): Set<string> {
  const files = places.flatMap(place => globSync(place, { cwd: ui })).filter(file => !/\.test\./.test(file))
  return new Set(files.flatMap(file => readFileSync(join(ui, file), 'utf8').match(/\w+/g) ?? []))
}

/** Asked for by tests and scripts alone. */
const unused = [
  'getClientState',
  'getTabs',
  'getObservation',
  'getBotStatus',
  'setBotRunning',
  'startAction',
  'getActions',
  'startDailyRoutine',
  'getWeeklyClanBossSettings',
  'saveWeeklyClanBossSettings',
]

test('the window makes use of every request', () => {
  const words = wordsIn('**/*.{ts,tsx}')
  const names = Object.keys(requests).map(name => name.replace('bannerGallery.', ''))
  assert.deepEqual(
    names.filter(name => !words.has(name)),
    unused,
  )
})

/** A single thing, whose request is enough to look for. */
type Single = 'campaign-team' | 'run-order' | 'shop-rewards' | 'gem-mine' | `${string}-weekly`

/** What can be set, and the folders in which it has its controls. */
const controls: { [P in Exclude<PolicyName, Single>]: [defaults: NonNullable<PolicyRecords[P]>, folders: string] } = {
  'classic-arena': [classicArenaDefaults, 'areas/{arena,classic-arena}'],
  'cursed-city': [cursedCityDefaults, 'areas/cursed-city-sintranos'],
  daily: [dailyPolicyDefaults, 'areas/daily-quests'],
  'demon-lord': [demonLordDefaults, 'areas/demon-lord'],
  'doom-tower': [doomTowerDefaults, 'areas/doom-tower'],
  'dungeon-replay': [dungeonReplayDefaults, 'areas/dungeons-keeps'],
  'faction-wars': [factionWarsDefaults, 'areas/faction-wars'],
  forge: [forgeDefaults, 'areas/forge'],
  'gear-sell': [gearSellDefaults, 'settings'],
  'grim-forest': [grimForestDefaults, 'areas/grim-forest'],
  'iron-twins': [ironTwinsDefaults, 'areas/iron-twins'],
  'live-arena': [liveArenaDefaults, 'areas/{arena,live-arena}'],
  'quest-rewards': [questRewardDefaults, 'settings'],
  'tag-arena': [tagArenaDefaults, 'areas/{arena,tag-team-arena}'],
}

test('every setting has its control', () => {
  const missing = Object.entries(controls).flatMap(([policy, [defaults, folders]]) => {
    // The switches of areas stand on the board.
    const words = wordsIn(`${folders}/**/*.{ts,tsx}`, 'run-order/area-rows.ts')
    return Object.keys(defaults).flatMap(member => (words.has(member) ? [] : `${policy} ${member}`))
  })
  // What earlier releases offered to choose.
  assert.deepEqual(missing, ['daily firstObjective', 'tag-arena tokenReserve'])
})
