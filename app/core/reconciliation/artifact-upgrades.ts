import type { ActionRun, SummaryEvent } from '../../shared/action-runs.ts'
import { ACCESSORY_QUEST_PROTOTYPE } from '../../shared/quests/advanced-quests.ts'
import { boolean, fits, type Infer, integerIn, oneOf, record, string } from '../../shared/shape.ts'
import type { DispatchOutcome } from './evidence-context.ts'

/** The daily quest to upgrade artifacts. */
const ARTIFACT_QUEST_PROTOTYPE = 110_203

const safeInteger = integerIn(Number.MIN_SAFE_INTEGER)
/** The run ended without an attempt, for this reason. */
const noSpendState = oneOf('no-quest', 'no-artifact', 'no-silver', 'above-limit', 'complete')

const attemptFrame = record({
  at: string,
  kind: oneOf('artifact-attempt'),
  questId: safeInteger,
  questPrototypeId: safeInteger,
  artifactId: safeInteger,
  rankId: safeInteger,
  isAccessory: boolean,
  levelBefore: safeInteger,
  levelAfter: safeInteger,
  succeeded: boolean,
  silverCost: safeInteger,
  silverBalance: safeInteger,
  countCollected: safeInteger,
  countRequired: safeInteger,
})

const terminalFrame = record({
  at: string,
  kind: oneOf('artifact-upgrade'),
  state: noSpendState,
  questPrototypeId: safeInteger,
  countCollected: safeInteger,
  countRequired: safeInteger,
  silverBalance: safeInteger,
  silverCost: safeInteger,
})

/** What a run that upgrades artifacts proves. An attempt spends silver, and outranks whatever the run says at its end. */
export function reconcileArtifactUpgrade(
  { summaries = [], outcome }: Pick<ActionRun, 'summaries' | 'outcome'>,
  questId: number | undefined,
  prototypeId = ARTIFACT_QUEST_PROTOTYPE,
): DispatchOutcome | null {
  const isOfQuest = (id: number) => questId === undefined || id === questId
  if (summaries.some(frame => isAttempt(frame, prototypeId) && isOfQuest(frame.questId))) return 'verified'
  const isTerminal = (frame: SummaryEvent) => fits(terminalFrame, frame) && frame.questPrototypeId === prototypeId
  if (summaries.some(isTerminal)) return 'not-executed'
  const result = outcome?.action === 'artifact-upgrade' && 'result' in outcome ? outcome.result : null
  if (!result || !fits(noSpendState, result.state) || !isOfQuest(result.questId)) return null
  const hasUpgraded = prototypeId === ACCESSORY_QUEST_PROTOTYPE && result.state === 'complete' && result.artifactId > 0
  return hasUpgraded ? null : 'not-executed'
}

/** The accessory quest counts only the one upgrade from level 0 to 4; the artifact quest also what failed. */
function isAttempt(frame: SummaryEvent, prototypeId: number): frame is Infer<typeof attemptFrame> {
  if (!fits(attemptFrame, frame) || frame.questPrototypeId !== prototypeId) return false
  if (prototypeId !== ACCESSORY_QUEST_PROTOTYPE) return true
  const { isAccessory, succeeded, levelBefore, levelAfter, countRequired, countCollected, silverCost } = frame
  const isUpgrade = isAccessory && succeeded && levelBefore === 0 && levelAfter === 4
  return isUpgrade && countRequired === 4 && countCollected >= 4 && silverCost > 0
}
