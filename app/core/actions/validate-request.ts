import type { ActionRequest } from '../../shared/action-request.ts'
import { type ActionName, actionRow, actions } from '../../shared/actions.ts'
import { liveArenaStep } from '../../shared/live-arena-step.ts'
import { validGlyphPolicy } from '../../shared/settings/daily-policy.ts'
import { fits, INT32_MAX, integerIn, isRecord, list, oneOf, type Shape, textOf } from '../../shared/shape.ts'
import { validatePolicy as validateClassicArenaPolicy } from '../settings/classic-arena-store.ts'
import { validatePolicy as validateTagArenaPolicy } from '../settings/tag-arena-store.ts'

type Given = { [Member in keyof ActionRequest]: unknown } & { action: ActionName; weeklyClanBoss?: unknown }

const int32 = integerIn(1, INT32_MAX)
const id = integerIn(1)
const filled = textOf(1, Number.POSITIVE_INFINITY)
const opponents = list(id, { max: 64, distinct: true })
const sectionNames = list(oneOf('daily', 'weekly', 'monthly', 'advanced'), { min: 1, distinct: true })

const MEMBERS = new Set<string>([
  'pid',
  'sessionId',
  'accountId',
  'action',
  'targetKey',
  'targetStageId',
  'questId',
  'allowEnergyReward',
  'allowRefillReward',
  'arenaPolicy',
  'tagArenaPolicy',
  'excludedOpponentIds',
  'targetOpponentId',
  'sections',
  'liveArenaAction',
  'accessoryUpgrade',
  'glyphPolicy',
  'weeklyClanBoss',
] satisfies (keyof Given)[])

const INVALID = 'ACTION_REQUEST_INVALID:'
const CLAIM_OPTIONS = `${INVALID} Claim options are only valid for one selected quest-claim.`

/** In this order: only the first that is broken is told. Null is a value like any other, and mostly a wrong one. */
const rules: [isBroken: (request: Given) => boolean, refusal: string][] = [
  [({ targetKey }) => isWrong(textOf(1, 256), targetKey), `${INVALID} targetKey must be a nonempty bounded string.`],
  [
    ({ targetStageId }) => isWrong(integerIn(0), targetStageId),
    `${INVALID} targetStageId must be a non-negative safe integer.`,
  ],
  [
    ({ action, accessoryUpgrade, questId }) =>
      accessoryUpgrade !== undefined &&
      !(action === 'artifact-upgrade' && accessoryUpgrade === true && fits(int32, questId)),
    `${INVALID} An Advanced accessory roll requires artifact-upgrade and a quest ID.`,
  ],
  [
    ({ action, questId }) => action === 'gear-ascension' && !fits(int32, questId),
    `${INVALID} Gear ascension requires a quest ID.`,
  ],
  [
    ({ action, glyphPolicy, questId }) =>
      action === 'glyph-apply' ? !(validGlyphPolicy(glyphPolicy) && fits(int32, questId)) : glyphPolicy !== undefined,
    `${INVALID} Glyph application requires a saved gear level, Glyph values and a quest ID.`,
  ],
  [
    ({ action }) => action === 'weekly-clan-boss',
    'WEEKLY_CLAN_BOSS_DISABLED: Hydra and Chimera automation is disabled.',
  ],
  [
    ({ weeklyClanBoss }) => weeklyClanBoss !== undefined,
    `${INVALID} Weekly clan boss approval is only available on weekly-clan-boss.`,
  ],
  [
    ({ action, excludedOpponentIds }) => excludedOpponentIds !== undefined && action !== 'classic-arena-farm',
    `${INVALID} excludedOpponentIds is only valid for classic-arena-farm.`,
  ],
  [
    ({ excludedOpponentIds }) => isWrong(opponents, excludedOpponentIds),
    `${INVALID} excludedOpponentIds must be 0..64 unique positive integers.`,
  ],
  [
    ({ action, targetOpponentId }) =>
      targetOpponentId !== undefined && !(action === 'classic-arena-farm' && fits(id, targetOpponentId)),
    `${INVALID} targetOpponentId must be a positive safe integer for classic-arena-farm.`,
  ],
  // A policy that is wrong is refused in its own words.
  [
    ({ action, arenaPolicy }) =>
      action === 'classic-arena-farm' ? !validateClassicArenaPolicy(arenaPolicy) : arenaPolicy !== undefined,
    'Arena rules require classic-arena-farm.',
  ],
  [
    ({ action, tagArenaPolicy }) =>
      action === 'tag-arena-farm' ? !validateTagArenaPolicy(tagArenaPolicy) : tagArenaPolicy !== undefined,
    'Tag Arena rules require tag-arena-farm.',
  ],
  [
    ({ action, liveArenaAction }) =>
      action === 'live-arena-match' ? !fits(liveArenaStep, liveArenaAction) : liveArenaAction !== undefined,
    `${INVALID} Live Arena steps require live-arena-match.`,
  ],
  [
    ({ action, questId, allowEnergyReward, allowRefillReward }) =>
      action === 'quest-claim' &&
      !(fits(int32, questId) && typeof allowEnergyReward === 'boolean' && typeof allowRefillReward === 'boolean'),
    `${INVALID} A claim needs one quest and explicit reward holds.`,
  ],
  [
    ({ action, questId }) => Boolean(actionRow(action).quest) && isWrong(int32, questId),
    `${INVALID} Internal quest metadata needs a positive quest id.`,
  ],
  [({ action, questId }) => !actionRow(action).quest && questId !== undefined, CLAIM_OPTIONS],
  [
    ({ action, allowEnergyReward, allowRefillReward }) =>
      action !== 'quest-claim' && (allowEnergyReward !== undefined || allowRefillReward !== undefined),
    CLAIM_OPTIONS,
  ],
  [
    ({ action, sections }) => sections !== undefined && !(action === 'quest-claim-all' && fits(sectionNames, sections)),
    `${INVALID} sections must be 1..4 unique quest section names for quest-claim-all.`,
  ],
]

/** Refuses whatever is no complete request for exactly one action. Asks nothing but the request. */
export function validateRequest(request: unknown): asserts request is ActionRequest {
  if (!hasOutline(request)) throw new Error(`${INVALID} Invalid desktop action request.`)
  const broken = rules.find(([isBroken]) => isBroken(request))
  if (broken) throw new Error(broken[1])
}

function hasOutline(request: unknown): request is Given {
  if (!isRecord(request) || !Object.keys(request).every(name => MEMBERS.has(name))) return false
  const { pid, sessionId, accountId, action } = request
  const isAction = typeof action === 'string' && Object.hasOwn(actions, action)
  return isAction && fits(int32, pid) && fits(filled, sessionId) && fits(id, accountId)
}

/** A member that is not given is not wrong. */
function isWrong(shape: Shape<unknown>, value: unknown): boolean {
  return value !== undefined && !fits(shape, value)
}
