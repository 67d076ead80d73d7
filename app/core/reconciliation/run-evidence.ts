import type { ActionRun, SummaryEvent } from '../../shared/action-runs.ts'
import type { ActionName } from '../../shared/actions.ts'
import { ACCOUNT_STOP_OUTPUT_SUFFIX, BOT_STOP_OUTPUT_SUFFIX } from '../../shared/operator-stops.ts'
import { findLine, readOnce } from '../../shared/read-once.ts'
import { isRecord } from '../../shared/shape.ts'
import type { OperationRecord } from '../runs/operation-record.ts'
import { reconcileArtifactUpgrade } from './artifact-upgrades.ts'
import type { DispatchOutcome } from './evidence-context.ts'

type Run = Readonly<ActionRun>
type Proof = (run: Run, operation: OperationRecord) => DispatchOutcome | null

const EXIT_NOTHING_SENT = 3

/** What runs that succeeded prove of their own operation. */
const proofs: Partial<Record<ActionName, Proof>> = {
  'tavern-upgrade': (run, operation) => (hasFedNobody(run, operation) ? 'not-executed' : null),
  'doom-tower-secret-room': (run, operation) => (hasLostRoom(run, operation) ? 'verified' : null),
  'classic-arena-farm': (run, { target }) => {
    const fights = summariesOf(run, 'arena-fight').map(({ battle }) => battle)
    const isOfTarget = ({ opponentId }: Battle) => !target.opponentId || opponentId === target.opponentId
    if (fights.length > 0) return fights.some(fight => isSettled(fight) && isOfTarget(fight)) ? 'verified' : null
    return hasSummary(run, 'arena-yield', 'arena-refresh') || endsWith(run, 'classicStop') ? 'not-executed' : null
  },
  'tag-arena-farm': run => {
    const series = summariesOf(run, 'tag-arena-series').map(summary => summary.series)
    if (series.length > 0) return series.some(isSettled) ? 'verified' : null
    return hasSummary(run, 'tag-arena-yield', 'tag-arena-refresh') || endsWith(run, 'tagStop') ? 'not-executed' : null
  },
  'grim-forest-daily': run => {
    if (endsWith(run, 'forestSettled')) return 'verified'
    return endsWith(run, 'forestIdle') ? 'not-executed' : null
  },
  'doom-tower-silver': run => (endsWith(run, 'noSilverKeys') ? 'not-executed' : null),
  'demon-lord-daily': (run, operation) => {
    if (hasAttacked(run, operation)) return 'verified'
    return endsWith(run, 'noDemonLordKey') ? 'not-executed' : null
  },
}

/** What the run proves: that its operation took effect, or that nothing of it was sent. Null when it proves neither. */
export function operationDispatchOutcome(operation: OperationRecord, run: Run): DispatchOutcome | null {
  const { action, target, expected } = operation
  if (run.exitCode === EXIT_NOTHING_SENT) return 'not-executed'
  if (action === 'artifact-upgrade') return reconcileArtifactUpgrade(run, target.questId, expected.prototypeId)
  return run.status === 'succeeded' ? (proofs[action]?.(run, operation) ?? null) : null
}

export function runStoppedByOperator({ status, exitCode, stoppedByOperator, output }: Run): boolean {
  if (status !== 'uncertain' || exitCode !== null) return false
  const closings = [ACCOUNT_STOP_OUTPUT_SUFFIX, BOT_STOP_OUTPUT_SUFFIX]
  return stoppedByOperator === true || closings.some(closing => output.endsWith(closing))
}

/** Lines that tell on their own how a run ended, each with a piece by which it is found. */
const endings = {
  classicStop: [
    'Classic Arena: ',
    /^[ \t]*Classic Arena: (?:no eligible opponents;|the free refresh left the page unchanged; stopping\.|no tokens or eligible inbox refills\.)/m,
  ],
  tagStop: [
    'Tag Arena: ',
    /^[ \t]*Tag Arena: (?:no eligible opponent remains on this board; nothing is dispatched|the free refresh left the page unchanged; stopping|\d+ observed tokens cannot fund one series while keeping the reserve of \d+; nothing is dispatched)\.[ \t]*$/m,
  ],
  forestSettled: ['grim-forest: status=', /^grim-forest: status=(?:complete|settled)\b/m],
  forestIdle: ['grim-forest: status=no', /^grim-forest: status=no-?op\b/m],
  noSilverKeys: ['silver-no-keys', /^doom-tower-block: status=silver-no-keys\b/m],
  /** Only as the last word: a claimed chest would be reported after it. */
  noDemonLordKey: [
    'Demon Lord has no eligible key',
    /(?:^|\n)Demon Lord has no eligible key \([a-z-]+\)\.(?:\r?\ndesktop-action: 'demon-lord-daily' finished with exit code 0\.)?\s*$/,
  ],
} satisfies Record<string, [piece: string, form: RegExp]>

const printedEndings = readOnce(
  output =>
    new Set(Object.entries(endings).flatMap(([name, [piece, form]]) => (findLine(output, piece, form) ? [name] : []))),
)

function endsWith(run: Run, ending: keyof typeof endings): boolean {
  return printedEndings(run).has(ending)
}

interface Battle {
  result: unknown
  opponentId?: unknown
}

function isSettled(battle: unknown): battle is Battle {
  return isRecord(battle) && ['win', 'loss', 'draw'].includes(battle.result as string)
}

function summariesOf({ summaries = [] }: Run, kind: string): SummaryEvent[] {
  return summaries.filter(summary => summary.kind === kind)
}

function hasSummary({ summaries = [] }: Run, ...kinds: string[]): boolean {
  return summaries.some(({ kind }) => kinds.includes(kind))
}

/** The engine sums up a visit to the Tavern only when it fed nobody. */
function hasFedNobody(run: Run, { target, expected }: OperationRecord): boolean {
  const { outcome } = run
  if (outcome?.action !== 'tavern-upgrade' || !('result' in outcome)) return false
  const { questId, state, countCollected, countRequired } = outcome.result
  const isSame = (summary: SummaryEvent) =>
    summary.state === state &&
    summary.questPrototypeId === expected.prototypeId &&
    summary.countCollected === countCollected &&
    summary.countRequired === countRequired
  const isReason = state === 'no-champion' || state === 'no-brew'
  return isReason && questId > 0 && questId === target.questId && summariesOf(run, 'tavern-upgrade').some(isSame)
}

/** A lost room costs no key. */
function hasLostRoom(run: Run, { accountId, target }: OperationRecord): boolean {
  return summariesOf(run, 'doom-tower-room').some(
    ({ account, stageId, difficulty, result, expectedKeys, observedSpend }) =>
      account === accountId &&
      stageId === target.stageId &&
      difficulty === target.difficultyId &&
      (result === 'lost' || result === 'loss') &&
      expectedKeys === 1 &&
      observedSpend === 0,
  )
}

/** The damage was added to exactly what there was when the fight was reserved. */
function hasAttacked({ outcome }: Run, { target, expected }: OperationRecord): boolean {
  if (outcome?.action !== 'demon-lord-daily' || !('result' in outcome)) return false
  const { difficulty, keysSpent, cumulativeDamage = Number.NaN, damage } = outcome.result
  return (
    difficulty === target.difficultyId &&
    keysSpent === 1 &&
    cumulativeDamage - damage === expected.ownAttack?.damageBefore
  )
}
