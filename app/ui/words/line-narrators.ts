import type { FieldsOf } from '../../shared/line-form.ts'
import { battleNarrators } from './battle-narrators.ts'
import { describeGrimForestLine, GRIM_FOREST_STATUS } from './grim-forest-words.ts'
import { type Narrator, narrator } from './narrator.ts'
import { counted, spaced } from './phrases.ts'
import {
  describeArtifactUpgradeResult,
  describeCampaignResult,
  describePostFightGearResult,
  describeSummonResult,
  describeTavernResult,
} from './result-sentences.ts'
import { rewardNarrators } from './reward-narrators.ts'
import { visitNarrators } from './visit-narrators.ts'

export const BASTION_RETURN =
  'game-readback: operation=classic-arena-bastion outcome=<outcome:name> reads=<reads:digits> discarded=<discarded:digits> elapsedMs=<elapsedMs:digits>'

/** The engine prints the battle that it is about to fight as one JSON object. */
export const ARENA_PICK = '{"battleId":'

const ARENA_STATE =
  'classic-arena: state=<state> tokens=<tokens> battle=<battle:maybe> opponent=<opponent:maybe> result=<result:maybe> maxPower=<maxPower> refills=<refills:enabled|disabled> limit=<limit>'

const QUEST_CLAIMS = 'quest-claim-all: section=<section> step=<step> remaining=<remaining>'

const LINE_NARRATORS: Narrator[] = [
  narrator(
    'campaign: state=<state> quest=<quest:integer> progress=<countCollected:digits>/<countRequired:digits> stage=<stageId:integer> energy=<energy:integer> cost=<energyCost:integer> battle=<battle:maybe> result=<battleResult>',
    describeCampaignResult,
  ),
  narrator(
    'tavern: state=<state> quest=<quest:integer> hero=<heroId:integer>[ type=<type:integer>] level=<level:digits> affinity=<affinity:digits> brews=<brewCount:integer> progress=<countCollected:digits>/<countRequired:digits>',
    describeTavernResult,
  ),
  narrator(
    'artifact: state=<state> quest=<quest:integer> artifact=<artifactId:integer> revision=<revision:integer> level=<level:integer> rank=<rankId:integer> accessory=<accessory:yes|no> silverCost=<silverCost:integer> silver=<silverBalance:integer> failed=<failedUpgrades:integer> progress=<countCollected:digits>/<countRequired:digits>',
    fields => describeArtifactUpgradeResult({ ...fields, isAccessory: fields.accessory === 'yes' }),
  ),
  narrator(
    'post-fight-gear: state=<state> examined=<examined:digits> sold=<sold:digits> kept=<kept:digits> silverEarned=<silverEarned:digits> silver=<silver:digits>',
    describePostFightGearResult,
  ),
  narrator(
    'summon: state=<state> quest=<quest:integer> progress=<countCollected:digits>/<countRequired:digits> shards=<shardCount:integer> collection=<count:integer>/<capacity:integer> reserve=<reserveCount:integer>/<reserveCapacity:integer> destination=<destination:name>',
    fields => describeSummonResult({ ...fields, summonToReserve: fields.destination === 'reserve' }),
  ),
  narrator(GRIM_FOREST_STATUS, status => describeGrimForestLine(status)),
  ...battleNarrators,
  ...rewardNarrators,
  narrator(BASTION_RETURN, ({ outcome }) => BASTION_RETURN_TEXTS[outcome] ?? BASTION_RETURN_UNVERIFIED),
  narrator(ARENA_STATE, describeArenaState),
  describeArenaPick,
  narrator(
    'live-arena: step=<step:step> submitted',
    ({ step }) => LIVE_ARENA_STEP_TEXTS[step] ?? `Submitted the Live Arena ${spaced(step)} step.`,
  ),
  narrator(
    '<codes:codes>Foreground context <context:name> is active; reward navigation is deferred[.]',
    ({ codes, context }) => waitingSentence(`${screenName(context)} to close`, codes),
  ),
  narrator('<codes:codes>Bastion return cannot navigate while <context:name> is visible[.]', ({ codes, context }) =>
    waitingSentence(`${screenName(context)} to close before returning to Bastion`, codes),
  ),
  narrator(
    'loyalty: state=<state> program=<program> day=<day>/<days> claims=<claims> claimable=<claimable> overlay=<overlay> serverDay=<serverDay>',
    ({ state, program, day, days, claims, claimable, overlay, serverDay }) =>
      `Loyalty: state: ${state}, program ${program}, day ${day}/${days}, claims ${claims}, claimable ${claimable}, overlay ${overlay}, server day ${serverDay}.`,
  ),
  narrator('loyalty: deferred', () => 'Loyalty reward deferred.'),
  narrator(
    'loyalty: settled serverDay=<serverDay>',
    ({ serverDay }) => `Loyalty reward settled: server day ${serverDay}.`,
  ),
  narrator(QUEST_CLAIMS, describeQuestClaims),
  narrator(
    'campaign: background handed off run=<run> stage=<stage>',
    ({ stage }) => `Campaign background battle handed off: stage ${stage}.`,
  ),
  narrator('cursed-city: status=<status:advanced|noop|blocked|held> <sentence:text>', ({ sentence }) => sentence),
  ...visitNarrators,
]

/** The sentence for one line of output, or null when no narrator knows the line. */
export function narrateLine(line: string): string | null {
  for (const tell of LINE_NARRATORS) {
    const sentence = tell(line)
    if (sentence !== null) return sentence
  }
  return null
}

const BASTION_RETURN_TEXTS: Record<string, string> = {
  Ready: 'Returned to Bastion after checking Classic Arena.',
  TimedOut: 'Could not confirm the return to Bastion from Classic Arena.',
  Cancelled: 'Stopped waiting for the return to Bastion from Classic Arena.',
}

const BASTION_RETURN_UNVERIFIED = 'Could not verify the return to Bastion from Classic Arena.'

function describeArenaState(fields: FieldsOf<typeof ARENA_STATE>): string {
  const { state, tokens, opponent, result, maxPower, refills, limit } = fields
  const parts = [
    `Classic Arena: state: ${state}, ${counted(tokens, 'token')}`,
    opponent && `against opponent ${opponent}`,
    result && `result: ${result}`,
    `max opponent power ${maxPower}, expiring inbox refills ${refills}, battle limit ${limit}.`,
  ]
  return parts.filter(Boolean).join(', ')
}

function describeArenaPick(line: string): string | null {
  if (!line.startsWith(ARENA_PICK)) return null
  try {
    const { result, finishedAt, playerName } = JSON.parse(line)
    if (result !== 'pending' || finishedAt !== null || typeof playerName !== 'string') return null
    return `Selected ${playerName.trim() || 'an opponent'} for a Classic Arena fight.`
  } catch {
    return null
  }
}

const LIVE_ARENA_STEP_TEXTS: Record<string, string> = {
  open: 'Requested the Live Arena lobby.',
  'find-opponent': 'Requested ranked matchmaking in Live Arena.',
  'win-streak-check': 'Requested a check of the Live Arena win-streak prompt.',
  'win-streak-cancel': 'Requested dismissal of the Live Arena win-streak prompt.',
  pick: 'Submitted a champion pick in Live Arena.',
  ban: 'Submitted a champion ban in Live Arena.',
  leader: 'Submitted the team leader selection in Live Arena.',
  'enable-auto': 'Requested Battle Auto in Live Arena.',
  finish: 'Requested the Live Arena result screen be closed.',
  'finish-overlay': 'Requested the Live Arena result overlay be closed.',
  'collect-reward': 'Submitted a Live Arena reward claim.',
  'close-chest': 'Requested the Live Arena reward chest overlay be closed.',
  'claim-inbox-refill': 'Submitted a claim for a Live Arena token refill from the inbox.',
}

function waitingSentence(event: string, codes: string): string {
  const named = codes.match(/\w+/g)?.join(', ')
  return `Waiting for ${event}.${named ? ` (${named})` : ''}`
}

function screenName(context: string): string {
  return FOREGROUND_SCREEN_NAMES[context] ?? 'another game screen'
}

const FOREGROUND_SCREEN_NAMES: Record<string, string> = {
  AllianceEnemiesDialogContext: 'the Clan Boss screen',
  ArenaDialogContext: 'Classic Arena',
  Arena3x3DialogContext: 'Tag Team Arena',
  ArtifactUpgradeOverlayContext: 'the artifact upgrade window',
  BattleModeSelectionDialogContext: 'the battle mode selector',
  ClientBattleViewContext: 'a battle',
  CursedCityMapContext: 'the Cursed City map',
  FoggyForestLevelUpCardSelectionOverlayContext: 'the Grim Forest Trait Card picker',
  HeroesInfoOverlayContext: 'a champion details window',
  HeroesSelectionAllianceBossDialogContext: 'Demon Lord team selection',
  LiveArenaDialogContext: 'the Live Arena lobby',
  LiveArenaDraftDialogContext: 'Live Arena champion selection',
  LiveArenaMatchMakingDialogContext: 'Live Arena matchmaking',
  QuestsDialogContext: 'the Quests menu',
}

/** For the menu itself, `remaining` says whether it is closed. */
function describeQuestClaims({ section, step, remaining }: FieldsOf<typeof QUEST_CLAIMS>): string {
  if (step !== 'close' && step !== 'inspect-menu')
    return `${counted(remaining, `${section} quest reward`)} still available to claim.`
  if (remaining === '1') return 'The Quests menu is closed.'
  return remaining === '0' ? 'The Quests menu is open.' : 'The Quests menu state is unknown.'
}
