import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ACTIONS, type ActionName } from '../../shared/actions.ts'
import { classicArenaDefaults } from '../../shared/settings/classic-arena.ts'
import { tagArenaDefaults } from '../../shared/settings/tag-arena.ts'
import { validateRequest } from './validate-request.ts'

const { enabled, ...tagArenaPolicy } = tagArenaDefaults
const glyphPolicy = { gearLevel: 8, materialIds: [7011] }
const liveArenaAction = { step: 'open', matchId: '', revision: -1, tokens: 3, championIds: [] }
const claim = { questId: 7, allowEnergyReward: false, allowRefillReward: true }

/** What an action's request must have beyond its outline. */
const needed: { [A in ActionName]?: object } = {
  'classic-arena-farm': { arenaPolicy: classicArenaDefaults },
  'tag-arena-farm': { tagArenaPolicy },
  'live-arena-match': { liveArenaAction },
  'quest-claim': claim,
  'gear-ascension': { questId: 7 },
  'glyph-apply': { questId: 7, glyphPolicy },
}

function requestFor(action: string, members: object = {}) {
  return { pid: 7001, sessionId: 'a', accountId: 70_001, action, ...needed[action as ActionName], ...members }
}

test('every action can be asked for, except the one that is switched off', () => {
  for (const action of ACTIONS)
    if (action !== 'weekly-clan-boss') assert.doesNotThrow(() => validateRequest(requestFor(action)), action)
})

const farm = 'classic-arena-farm'
const good: [action: string, members: object][] = [
  [farm, { excludedOpponentIds: [], targetOpponentId: 9, targetKey: 'x', targetStageId: 0 }],
  ['quest-claim-all', { sections: ['advanced', 'daily'] }],
  ['artifact-upgrade', { questId: 7 }],
  ['artifact-upgrade', { questId: 7, accessoryUpgrade: true }],
]
test('members that an action may have are taken', () => {
  for (const [action, members] of good) assert.doesNotThrow(() => validateRequest(requestFor(action, members)))
})

const outline = 'ACTION_REQUEST_INVALID: Invalid desktop action request.'
const options = 'ACTION_REQUEST_INVALID: Claim options are only valid for one selected quest-claim.'
const bad: [action: string, members: object, refusal: string][] = [
  ['gem-mine', { more: 1, targetKey: '' }, outline],
  ['gem-mine', { pid: 2 ** 31 }, outline],
  ['gem-mine', { sessionId: '' }, outline],
  ['gem-mine', { accountId: 0 }, outline],
  ['mastery-unlock', {}, outline],
  ['toString', {}, outline],
  ['gem-mine', { targetKey: null }, 'ACTION_REQUEST_INVALID: targetKey must be a nonempty bounded string.'],
  ['gem-mine', { targetStageId: -1 }, 'ACTION_REQUEST_INVALID: targetStageId must be a non-negative safe integer.'],
  [
    'artifact-upgrade',
    { questId: 7, accessoryUpgrade: false },
    'ACTION_REQUEST_INVALID: An Advanced accessory roll requires artifact-upgrade and a quest ID.',
  ],
  ['gear-ascension', { questId: 0 }, 'ACTION_REQUEST_INVALID: Gear ascension requires a quest ID.'],
  [
    'gem-mine',
    { glyphPolicy },
    'ACTION_REQUEST_INVALID: Glyph application requires a saved gear level, Glyph values and a quest ID.',
  ],
  ['weekly-clan-boss', {}, 'WEEKLY_CLAN_BOSS_DISABLED: Hydra and Chimera automation is disabled.'],
  [
    'gem-mine',
    { weeklyClanBoss: {} },
    'ACTION_REQUEST_INVALID: Weekly clan boss approval is only available on weekly-clan-boss.',
  ],
  [
    'tag-arena-farm',
    { excludedOpponentIds: [1] },
    'ACTION_REQUEST_INVALID: excludedOpponentIds is only valid for classic-arena-farm.',
  ],
  [
    farm,
    { excludedOpponentIds: [1, 1] },
    'ACTION_REQUEST_INVALID: excludedOpponentIds must be 0..64 unique positive integers.',
  ],
  [
    'gem-mine',
    { targetOpponentId: 1 },
    'ACTION_REQUEST_INVALID: targetOpponentId must be a positive safe integer for classic-arena-farm.',
  ],
  [farm, { arenaPolicy: undefined }, 'Invalid Classic Arena farming rules.'],
  ['gem-mine', { arenaPolicy: classicArenaDefaults }, 'Arena rules require classic-arena-farm.'],
  ['tag-arena-farm', { tagArenaPolicy: tagArenaDefaults }, 'Invalid Tag Arena policy.'],
  ['gem-mine', { tagArenaPolicy }, 'Tag Arena rules require tag-arena-farm.'],
  [
    'live-arena-match',
    { liveArenaAction: undefined },
    'ACTION_REQUEST_INVALID: Live Arena steps require live-arena-match.',
  ],
  [
    'quest-claim',
    { allowRefillReward: undefined },
    'ACTION_REQUEST_INVALID: A claim needs one quest and explicit reward holds.',
  ],
  ['summon-champions', { questId: '7' }, 'ACTION_REQUEST_INVALID: Internal quest metadata needs a positive quest id.'],
  ['summon-champions', { questId: 7, allowEnergyReward: true }, options],
  ['quest-claim-all', { questId: 7 }, options],
  [
    'quest-claim-all',
    { sections: ['daily', 'daily'] },
    'ACTION_REQUEST_INVALID: sections must be 1..4 unique quest section names for quest-claim-all.',
  ],
]
for (const [action, members, refusal] of bad)
  test(`${action} with ${JSON.stringify(members)} is refused`, () => {
    assert.throws(() => validateRequest(requestFor(action, members)), { message: refusal })
  })
