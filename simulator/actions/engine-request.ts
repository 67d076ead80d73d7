import { ACTIONS, type ActionName } from '../../app/shared/actions.ts'
import { liveArenaStep } from '../../app/shared/live-arena-step.ts'
import { classicArenaPolicy } from '../../app/shared/settings/classic-arena.ts'
import { glyphPolicy } from '../../app/shared/settings/daily-policy.ts'
import { tagArenaPolicy } from '../../app/shared/settings/tag-arena.ts'
import {
  boolean,
  faultText,
  having,
  type Infer,
  integer,
  integerIn,
  list,
  oneOf,
  optional,
  record,
  string,
  textOf,
} from '../../app/shared/shape.ts'

const id = integerIn(1)
const members = list(record({ heroId: id, artifactIds: list(id) }))

const engineRequest = record({
  version: integerIn(1, 7),
  pid: id,
  accountId: id,
  action: oneOf(...ACTIONS),
  allowEnergyReward: optional(boolean),
  allowRefillReward: optional(boolean),
  arenaPolicy: optional(classicArenaPolicy),
  tagArenaPolicy: optional(tagArenaPolicy),
  excludedOpponentIds: optional(list(id, { max: 64, distinct: true })),
  sections: optional(list(oneOf('daily', 'weekly', 'monthly', 'advanced'), { min: 1, distinct: true })),
  liveArenaAction: optional(liveArenaStep),
  accessoryUpgrade: optional(oneOf(true)),
  glyphPolicy: optional(glyphPolicy),
  questId: optional(id),
  startedUtc: string,
  campaignHeroIds: optional(list(id, { min: 1, max: 5 })),
  ironTwinsSquad: optional(record({ presetId: integer, members })),
  arenaSquad: optional(having({ members, presetId: integer })),
  battleSquads: optional(list(record({ regionId: integer, presetId: integer, members, unavailable: boolean }))),
  sundayKeys: optional(boolean),
  /** Only in a host's line; a one-shot engine finds it in its environment. */
  botSession: optional(textOf(1, 256)),
})

/** What the engine is asked to do, as it stands on its standard input. */
export type EngineRequest = Infer<typeof engineRequest>

type Member = keyof EngineRequest

/** Members that must stand in the requests of these actions and in no others. */
const membersOfActions: [members: Member[], actions: ActionName[]][] = [
  [['allowEnergyReward', 'allowRefillReward'], ['quest-claim']],
  [['arenaPolicy'], ['classic-arena-farm']],
  [['tagArenaPolicy'], ['tag-arena-farm']],
  [['liveArenaAction'], ['live-arena-match']],
  [['glyphPolicy'], ['glyph-apply']],
  [['sundayKeys'], ['iron-twins']],
]

/** The version that goes with what a request says; the first that applies. */
const versions: [version: number, holds: (request: EngineRequest) => unknown][] = [
  [7, ({ action }) => action === 'gear-ascension'],
  [6, ({ action, accessoryUpgrade }) => accessoryUpgrade || action === 'glyph-apply'],
  [5, ({ battleSquads }) => battleSquads],
  [4, ({ arenaSquad }) => arenaSquad],
  [3, ({ ironTwinsSquad }) => ironTwinsSquad],
  [2, ({ campaignHeroIds }) => campaignHeroIds],
  [1, () => true],
]

/** The request in a text of the standard input; throws what is wrong with one that the engine refuses. */
export function readRequest(text: string): EngineRequest {
  if (!text.startsWith('{"version":')) throw new Error('A request begins with its version.')
  const request = JSON.parse(text) as EngineRequest
  const fault = faultText(engineRequest, request, 'request') ?? misplacedMember(request)
  if (fault) throw new Error(fault)
  const version = versions.find(([, holds]) => holds(request))?.[0]
  if (request.version !== version) throw new Error(`This request is of version ${version}, not ${request.version}.`)
  return request
}

function misplacedMember(request: EngineRequest): string | null {
  const { action } = request
  for (const [members, actions] of membersOfActions)
    for (const member of members)
      if ((request[member] !== undefined) !== actions.includes(action))
        return `${action} ${actions.includes(action) ? 'needs' : 'has no'} ${member}`
  const namesQuest = request.accessoryUpgrade || ['quest-claim', 'gear-ascension', 'glyph-apply'].includes(action)
  return (request.questId !== undefined) === Boolean(namesQuest) ? null : `${action}: questId is missing or misplaced`
}
