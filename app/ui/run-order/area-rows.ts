import type { AccountIdentity } from '../../shared/observation.ts'
import type { PolicyName } from '../../shared/requests.ts'
import type { RunOrderArea } from '../../shared/run-order.ts'
import type { DailyPolicy } from '../../shared/settings/daily-policy.ts'
import { tagArenaSettings } from '../../shared/settings/tag-arena.ts'
import { fits } from '../../shared/shape.ts'
import { areaReadiness, causeReadiness, type Readiness, rowReadiness } from './readiness.ts'
import {
  DAILY_QUEST_ORDER_TEXT,
  describeArenaRules,
  describeCursedCityRules,
  describeDemonLordRules,
  describeDoomTowerRules,
  describeDungeonRules,
  describeFactionWarsRules,
  describeForgeRules,
  describeGrimForestRules,
  describeIronTwinsRules,
  describeLiveArenaRules,
  describeTagArenaRules,
  FORGE_UNSET,
} from './rules.ts'

const { api } = window

/** A settings record in which the board reads or switches something */
export interface AreaRecord<Value> {
  policy: PolicyName
  load: (identity: AccountIdentity) => Promise<Value>
}

interface SwitchRecord<Value> extends AreaRecord<Value> {
  isOn: (value: Value) => boolean
  /** Saves nothing but the switch: whatever else was saved meanwhile stays. */
  save: (identity: AccountIdentity, on: boolean) => Promise<Value>
  /** What is wrong with the record */
  fault?: (value: Value) => string[]
}

/** The saved rules in one line, or why they cannot be told */
type AreaRules<Value> = (value: Value | null, error: string | null, now: number) => string

interface AreaRow<Value, Rules> {
  /** Holds the switch. Without it, the Run order itself does. */
  record?: SwitchRecord<Value>
  /** Where the rules are kept, if not beside the switch */
  rulesRecord?: AreaRecord<Rules | null>
  rules: AreaRules<Rules>
  readiness: Readiness
  /** What the switch says of itself: words of its own, or its readiness */
  title?: { saved?: string; loading?: string; always?: string } | 'readiness'
  /** Reads the records again after a failure. */
  reload?: string
}

/** Each row reads only the records that it names itself. */
export type AnyAreaRow = AreaRow<unknown, unknown>

function row<Value, Rules = Value>(parts: AreaRow<Value, Rules>): AnyAreaRow {
  return parts as unknown as AnyAreaRow
}

function rules<Value>(
  unread: string,
  tell: (value: Value, now: number) => string,
  failed = (error: string) => `${unread} — ${error}`,
): AreaRules<Value> {
  return (value, error, now) => {
    if (value !== null) return tell(value, now)
    return error === null ? unread : failed(error)
  }
}

const itself = (error: string) => error
const LIVE_ARENA_UNREAD = 'Waiting for the account policy.'
const reload = 'Reload settings'

/** A switch that stands among those of the daily policy */
function inDailyPolicy(name: 'dailyQuestsEnabled' | 'arenaFarmingEnabled'): SwitchRecord<DailyPolicy> {
  return {
    policy: 'daily',
    load: identity => api.getDailyPolicy(identity),
    isOn: policy => policy[name],
    save: (identity, on) => api.saveDailyPolicy(identity, { [name]: on }),
  }
}

interface Switched {
  enabled: boolean
}

/** A record of its own, whose store takes the switch alone */
function ownRecord<Value extends Switched>(
  policy: PolicyName,
  load: (accountId: number) => Promise<Value>,
  save: (accountId: number, update: Switched) => Promise<Value>,
): SwitchRecord<Value> {
  return {
    policy,
    load: ({ accountId }) => load(accountId),
    isOn: ({ enabled }) => enabled,
    save: ({ accountId }, enabled) => save(accountId, { enabled }),
  }
}

export const areaRows: Record<RunOrderArea, AnyAreaRow> = {
  'Daily quests': row({
    record: inDailyPolicy('dailyQuestsEnabled'),
    rules: () => DAILY_QUEST_ORDER_TEXT,
    readiness: rowReadiness('off — the Daily quests switch is off for this account.', [
      'tavern-upgrade',
      'artifact-upgrade',
      'gear-ascension',
      'glyph-apply',
      'market-shards',
      'summon-champions',
      'campaign-daily',
    ]),
    reload,
  }),
  'Classic Arena': row({
    record: inDailyPolicy('arenaFarmingEnabled'),
    rulesRecord: {
      policy: 'classic-arena',
      load: ({ accountId }) => api.getClassicArenaSettings(accountId),
    },
    rules: rules(
      'No Arena rules saved yet. Open Classic Arena in Run order to set them.',
      describeArenaRules,
      error => `Arena rules unknown — ${error}`,
    ),
    readiness: rowReadiness('off — the Classic Arena switch is off for this account.', ['classic-arena-farm']),
    reload,
  }),
  'Demon Lord': row({
    rulesRecord: { policy: 'demon-lord', load: ({ accountId }) => api.getDemonLordPolicy(accountId) },
    rules: rules('Loading saved Demon Lord policy…', describeDemonLordRules, error => `Policy unavailable: ${error}`),
    readiness: rowReadiness('excluded by the Run-order Demon Lord switch.', ['demon-lord-daily']),
  }),
  'Doom Tower': row({
    record: {
      policy: 'doom-tower',
      load: ({ accountId }) => api.getDoomTowerPolicy(accountId),
      isOn: ({ progressionEnabled }) => progressionEnabled,
      save: ({ accountId }, progressionEnabled) => api.saveDoomTowerPolicy(accountId, { progressionEnabled }),
    },
    rules: rules('Doom Tower rules unknown', describeDoomTowerRules),
    readiness: areaReadiness('Doom Tower', [
      ['Progression', 'doom-tower-progression'],
      ['Secret room', 'doom-tower-secret-room'],
      ['Silver', 'doom-tower-silver'],
    ]),
    reload,
  }),
  'Iron Twins': row({
    record: ownRecord('iron-twins', api.getIronTwinsSettings, api.saveIronTwinsSettings),
    rules: rules('Iron Twins rules unknown', describeIronTwinsRules),
    readiness: areaReadiness('Iron Twins', [['Run', 'iron-twins']]),
    reload,
  }),
  'Tag Team Arena': row({
    record: {
      ...ownRecord('tag-arena', api.getTagArenaSettings, api.saveTagArenaSettings),
      fault: value => (fits(tagArenaSettings, value) ? [] : ['saved Tag settings are invalid']),
    },
    rules: rules('Tag rules have not loaded.', describeTagArenaRules, error => `Tag rules unknown — ${error}`),
    readiness: areaReadiness('Tag Team Arena', [['Series', 'tag-arena-farm']]),
    title: { saved: 'Applies to this account.', loading: 'Loading Tag Team Arena policy…' },
    reload,
  }),
  'Live Arena': row({
    record: ownRecord('live-arena', api.getLiveArenaSettings, api.saveLiveArenaSettings),
    // Why it could not be read stands in its readiness.
    rules: rules(LIVE_ARENA_UNREAD, describeLiveArenaRules, () => LIVE_ARENA_UNREAD),
    readiness({ error, cause, gateReasons, on, rules }) {
      const waits = gateReasons.length > 0 && 'Waiting for a fresh account snapshot.'
      return error ?? cause ?? (waits || (on === false ? 'Live Arena is off' : rules))
    },
    title: { always: 'Save Live Arena inclusion for this account' },
    reload: 'Reload policy',
  }),
  'Grim Forest': row({
    record: ownRecord('grim-forest', api.getGrimForestPolicy, api.saveGrimForestPolicy),
    rules: rules('Grim Forest rules unknown', describeGrimForestRules),
    readiness: areaReadiness('Grim Forest', [['Run', 'grim-forest-daily']]),
    reload,
  }),
  'Cursed City (Sintranos)': row({
    record: ownRecord('cursed-city', api.getCursedCitySettings, api.saveCursedCitySettings),
    rules: rules('Cursed City rules unknown', describeCursedCityRules),
    readiness: areaReadiness('Cursed City', [['Run', 'cursed-city-daily']]),
    reload,
  }),
  'Faction Wars': row({
    record: ownRecord('faction-wars', api.getFactionWarsSettings, api.saveFactionWarsSettings),
    rules: rules('Faction Wars settings pending', describeFactionWarsRules, itself),
    readiness: causeReadiness('Faction Wars is off'),
    title: 'readiness',
    reload,
  }),
  'Dungeons & keeps': row({
    record: ownRecord('dungeon-replay', api.getDungeonReplaySettings, api.saveDungeonReplaySettings),
    rules: rules('Dungeon settings pending', describeDungeonRules, itself),
    readiness: causeReadiness('Dungeon replay is off'),
    title: 'readiness',
    reload,
  }),
  Forge: row({
    record: ownRecord('forge', api.getForgeSettings, api.saveForgeSettings),
    rules: rules(FORGE_UNSET, describeForgeRules, itself),
    readiness: causeReadiness('Forge is off'),
    title: 'readiness',
    reload,
  }),
  'Campaign quest': row({ rules: () => '', readiness: () => '' }),
}
