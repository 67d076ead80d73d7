import {
  type ActionOutcome,
  type ActionRun,
  type ActionSuccess,
  type MarketPurchase,
  NOT_VERIFIED,
  uncertainOutcome,
} from '../../shared/action-runs.ts'
import type { ActionName, ActionResults } from '../../shared/actions.ts'
import { lineForm } from '../../shared/line-form.ts'
import { readOnce } from '../../shared/read-once.ts'
import { formatCount } from './figures.ts'
import { describeGrimForestLine, GRIM_FOREST_STATUS, type GrimForestStatus } from './grim-forest-words.ts'
import { ARENA_PICK, BASTION_RETURN, narrateLine } from './line-narrators.ts'
import { counted, stripCodePrefix } from './phrases.ts'
import {
  describeArtifactUpgradeResult,
  describeCampaignResult,
  describePostFightGearResult,
  describeSummonResult,
  describeTavernResult,
} from './result-sentences.ts'
import { SHOP_SETTLEMENT } from './reward-narrators.ts'

/** What a run did, in one sentence; without how it ended where that is known. */
export function describeRun(run: ActionRun, { isEndKnown = false } = {}): string {
  const status = run.action === 'grim-forest-daily' ? grimForestStatusLine(run) : null
  const sentence = (status && describeGrimForestRun(run, status)) ?? describeOwnWords(run)
  if (isEndKnown) return sentence
  if (run.status === 'not-executed' && !status) return `Not executed. ${sentence}`
  return run.status === 'uncertain' ? `${sentence} · Unverified outcome recorded` : sentence
}

/** Why a run did nothing, in its own words; null where it did something, or tells nothing of it */
export function idleReason(run: ActionRun): string | null {
  const { status, operationVerdict } = run
  const isIdle = status !== 'succeeded' || operationVerdict === 'not-executed' || isNoOpRun(run)
  return isIdle && hasLastWord(run) ? describeRun(run, { isEndKnown: true }) : null
}

/** Null when the run's outcome tells of something else than its status line. */
function describeGrimForestRun({ outcome }: ActionRun, status: GrimForestReport): string | null {
  if (!outcome) return describeGrimForestLine(status, status.message)
  if (!('error' in outcome) || outcome.error.code !== status.code) return null
  return describeGrimForestLine(status, outcome.error.message)
}

function describeOwnWords(run: ActionRun): string {
  if (run.outcome) return describeOutcome(run.outcome)
  const line = lastOutcomeLine(run)
  if (line) return narrateLine(line) ?? line
  if (run.status === 'running') return 'Awaiting result'
  return (run.status === 'succeeded' && SILENT[run.action]) || 'No result details recorded'
}

/** What the engine does without a word */
const SILENT: Partial<Record<ActionName, string>> = {
  'close-offers': 'Closed the offers in Raid.',
  'return-bastion': 'Returned to Bastion.',
}

/** Whether the sentence of a run names what was done, so that it can stand alone */
export function namesItself(run: ActionRun): boolean {
  const { action, outcome, status } = run
  if (outcome) return 'result' in outcome
  const line = lastOutcomeLine(run)
  const isKnown = line ? narrateLine(line) !== null : status === 'succeeded' && SILENT[action] !== undefined
  return isKnown && status !== 'not-executed' && !STEPS_ONLY.has(action)
}

/** Their sentences speak of a step or a place, as if one stood there. */
const STEPS_ONLY: ReadonlySet<ActionName> = new Set(['grim-forest-daily', 'cursed-city-daily', 'quest-claim-all'])

function describeOutcome(outcome: ActionOutcome): string {
  if (!('error' in outcome)) return describeSuccess(outcome)
  const { code, message } = outcome.error
  const rest = stripCodePrefix(code, message)
  if (!rest) return code
  return narrateLine(`${code}: ${rest}`) ?? `${code}: ${rest}`
}

function describeSuccess(outcome: ActionSuccess): string {
  switch (outcome.action) {
    case 'campaign-daily':
      return describeCampaignResult(outcome.result)
    case 'tavern-upgrade':
      return describeTavernResult(outcome.result)
    case 'artifact-upgrade':
      return describeArtifactUpgradeResult(outcome.result)
    case 'post-fight-gear-sell':
      return describePostFightGearResult(outcome.result)
    case 'summon-champions':
      return describeSummonResult(outcome.result)
    case 'market-shards':
      return 'kind' in outcome.result ? describePurchase(outcome.result) : describePurchases(outcome.result)
    case 'demon-lord-fight':
    case 'demon-lord-daily':
      return describeDemonLordKey(outcome.result)
  }
}

function describePurchase({ state, kind, silver }: MarketPurchase): string {
  if (state === 'refreshed') return 'Refreshed the Market stock.'
  return `Bought one ${kind === 1 ? 'Mystery' : 'Ancient'} Shard for ${formatCount(silver)} Silver.`
}

function describePurchases({ mystery, ancient, silver }: ActionResults['market-shards']): string {
  const bought = [mystery > 0 && counted(mystery, 'Mystery Shard'), ancient > 0 && counted(ancient, 'Ancient Shard')]
  const list = bought.filter(Boolean).join(' and ')
  return list ? `Bought ${list} for ${formatCount(silver)} Silver.` : 'No eligible Market shards this refresh.'
}

function describeDemonLordKey(result: ActionResults['demon-lord-fight']): string {
  const { damage, target, targetMet, cumulativeDamage } = result
  const spent = `Demon Lord spent one key and dealt ${formatCount(damage)}.`
  if (cumulativeDamage !== undefined)
    return `${spent} Total damage ${formatCount(cumulativeDamage)} / ${formatCount(target)}.`
  return `${spent} Target ${formatCount(target)} ${targetMet ? 'met.' : 'missed. Further keys held.'}`
}

const readShopSettlement = lineForm(SHOP_SETTLEMENT)
const readPlaytimeSettlement = lineForm(
  'playtime-rewards: settled claims=<claims:digits>[ (nothing claimable)][ (regular=<regular:inside> plarium=<plarium:inside>)][ remaining=<remaining>]',
)

/** Whether a succeeded run changed nothing, so that lists may leave it out. */
export function isNoOpRun(run: ActionRun): boolean {
  if (run.status !== 'succeeded') return false
  const line = lastOutcomeLine(run)
  if (/^multibattle-rewards: idle\/no-op(?: |$)/.test(line)) return true
  if (/^(?:grim-forest: status=no-?op|cursed-city: status=noop)\b/.test(line)) return true
  const shop = readShopSettlement(line)
  if (shop) return Number(shop.claims) === 0 && shop.unsupported === 'none' && shop.remaining === '0'
  if (/^(?:gem-mine: settled collected=0|(?:classic|tag)-arena-weekly: (?:idle|deferred) amount=0)$/.test(line))
    return true
  const gearSold = run.action === 'post-fight-gear-sell' ? soldGear(run, line) : null
  if (gearSold !== null) return !gearSold
  const playtime = readPlaytimeSettlement(line)
  return playtime !== null && Number(playtime.claims) === 0 && (playtime.remaining ?? '0') === '0'
}

/** Null when the run does not say. */
function soldGear({ summaries, outcome }: ActionRun, line: string): boolean | null {
  if (summaries?.some(summary => summary.kind === 'post-fight-gear' && summary.state === 'sold')) return true
  if (outcome?.action === 'post-fight-gear-sell' && 'result' in outcome) return outcome.result.state === 'sold'
  return /^post-fight-gear: state=(?:no-gear|kept-all|paused)\b/.test(line) ? false : null
}

/** Whether it says how it ended. The choice of an opponent is only how a fight began. */
export function hasLastWord(run: ActionRun): boolean {
  const line = lastOutcomeLine(run)
  return run.outcome !== undefined || (line !== '' && !line.startsWith(ARENA_PICK))
}

/** The line that tells how the run ended, or the empty text. */
export const lastOutcomeLine = readOnce(output => {
  let bastionReturn = ''
  for (const line of linesFromEnd(output)) {
    if (isOutcomeLine(line)) return line
    if (!bastionReturn && readBastionReturn(line)) bastionReturn = line
  }
  return bastionReturn
})

const readBastionReturn = lineForm(BASTION_RETURN)

const TECHNICAL_LINE_PREFIXES = [
  'summary|',
  'desktop-action:',
  'action-host:',
  'game-readback:',
  'classic-arena-navigation:',
  'grim-forest-reveal-submit:',
  'grim-forest-navigation:',
]

const readUncertainty = lineForm(uncertainOutcome('<account:digits>', '<target>'))

/** A line for developers, which tells nothing of how a run ended */
export function isTechnical(line: string): boolean {
  return TECHNICAL_LINE_PREFIXES.some(prefix => line.startsWith(prefix))
}

function isOutcomeLine(line: string): boolean {
  return /[a-z\d]/i.test(line) && !isTechnical(line) && line !== NOT_VERIFIED && !readUncertainty(line)
}

/** Most outputs tell their end in the last few lines, so the rest is not even cut into lines. */
function* linesFromEnd(output: string): Generator<string> {
  const text = output.trim()
  let end = text.length
  while (end > 0) {
    const start = text.lastIndexOf('\n', end - 1) + 1
    yield text.slice(start, end).trim()
    end = start - 1
  }
}

const readGrimForestStatus = lineForm(GRIM_FOREST_STATUS)

/** With what the line before says, when that line begins with the status's code. */
interface GrimForestReport extends GrimForestStatus {
  message?: string
}

/** The first whole Grim Forest status line of the run. Long outputs are not cut into lines for it. */
export const grimForestStatusLine = readOnce((output): GrimForestReport | null => {
  if (!output.includes('grim-forest: status=')) return null
  const start = /^grim-forest: status=.*$/gm
  for (let found = start.exec(output); found; found = start.exec(output)) {
    const status = readGrimForestStatus(found[0])
    if (!status) continue
    const before = output.slice(0, found.index).trimEnd()
    const message = before.slice(before.lastIndexOf('\n') + 1)
    return message.startsWith(`${status.code}:`) ? { ...status, message } : status
  }
  return null
})
