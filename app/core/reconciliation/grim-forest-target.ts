import type { ActionRun } from '../../shared/action-runs.ts'
import { findLine, readOnce } from '../../shared/read-once.ts'
import { instantOf } from '../../shared/time.ts'
import type { OperationRecord } from '../runs/operation-record.ts'

/** What a run of the Grim Forest worked on, by its own last word. */
export interface GrimForestTarget {
  status: string
  action: string
  code: string
  account: number
  rotation: number
  /** Null on the reward of a quest, like the slot. */
  difficulty: number | null
  slot: number | null
  questId?: number
  prototypeId?: number
  /** A battle ended the way it was expected to. */
  matchedFinish: boolean
}

const stepLine =
  /^grim-forest: status=(?<status>[a-z][a-z\d-]*) action=(?<action>[a-z][a-z\d-]*) code=(?<code>[A-Z][A-Z\d_]*) account=(?<account>\d+) difficulty=(?<difficulty>[12]) slot=(?<slot>[1-9]\d*) rotation=(?<rotation>[1-9]\d*)(?: .*)?$/m
const matchedFinish = / finish=matched result=(?:Victory|Defeat|Draw) bossHeld=(?:true|false)$/
const questLine =
  /^grim-forest-quest-pending: account=(?<account>[1-9]\d*) rotation=(?<rotation>[1-9]\d*) questId=(?<questId>[1-9]\d*) prototypeId=(?<prototypeId>[1-9]\d*)$/m
const QUEST_PENDING = 'GRIM_FOREST_QUEST_READBACK_PENDING'
const questStatus = new RegExp(`^grim-forest: status=uncertain action=quest-reward code=${QUEST_PENDING}\\b`, 'm')

/** Null when the run does not name its work beyond doubt: then all of the forest is meant. */
export const grimForestTargetFromOutput = readOnce(output => questTarget(output) ?? stepTarget(output))

/** The name by which the work is held. */
export function grimForestTargetKey({ action, rotation, difficulty, slot, questId }: GrimForestTarget): string {
  return action === 'quest-reward'
    ? `grim-forest:${rotation}:quest:${questId}`
    : `grim-forest:${rotation}:${difficulty}:${slot}:${action}`
}

/**
 * Whether a later run saw what an uncertain one could not read back: the end of its battle, or the footprint that it
 * revealed. It must have ended before the sample by which all is judged.
 */
export function isRecovered(
  { accountId }: OperationRecord,
  run: Readonly<ActionRun>,
  runs: readonly Readonly<ActionRun>[],
  capturedUtc: string,
): boolean {
  const target = grimForestTargetFromOutput(run)
  const recovery = recoveries.find(([action]) => action === target?.action)
  if (run.status !== 'uncertain' || target?.status !== 'uncertain' || target.account !== accountId || !recovery)
    return false
  const [ended, captured] = [instantOf(run.finishedAt), instantOf(capturedUtc)]
  return runs.some(later => {
    const isBetween = instantOf(later.startedAt) >= ended && instantOf(later.finishedAt) < captured
    const isRepeat = later.accountId === accountId && later.action === run.action && later.pid === run.pid
    const seen = isBetween && isRepeat && later.status === 'succeeded' ? grimForestTargetFromOutput(later) : null
    return seen?.status === 'complete' && isSamePlace(seen, target) && recovery[1](seen)
  })
}

const recoveries: [action: string, isSeenIn: (later: GrimForestTarget) => boolean][] = [
  ['reveal', ({ action, code }) => action === 'reveal' && code === 'GRIM_FOREST_REVEAL_RECOVERED'],
  [
    'team',
    ({ action, code, matchedFinish }) =>
      action === 'finish-dismiss' && code === 'GRIM_FOREST_FINISH_DISMISSED' && matchedFinish,
  ],
]

function isSamePlace(a: GrimForestTarget, b: GrimForestTarget): boolean {
  return a.account === b.account && a.rotation === b.rotation && a.difficulty === b.difficulty && a.slot === b.slot
}

/** The game was asked for the reward of a quest and had not answered yet. */
function questTarget(output: string): GrimForestTarget | null {
  const match = findLine(output, QUEST_PENDING, questStatus) && questLine.exec(output)
  const numbers = match && numbersIn(match, 'account', 'rotation', 'questId', 'prototypeId')
  const quest = { status: 'uncertain', action: 'quest-reward', code: QUEST_PENDING }
  return numbers && { ...quest, ...numbers, difficulty: null, slot: null, matchedFinish: false }
}

function stepTarget(output: string): GrimForestTarget | null {
  const match = findLine(output, 'grim-forest: status=', stepLine)
  const numbers = match && numbersIn(match, 'account', 'rotation', 'difficulty', 'slot')
  const { status = '', action = 'none', code = '' } = match?.groups ?? {}
  if (!numbers || action === 'none') return null
  return { status, action, code, ...numbers, matchedFinish: matchedFinish.test(match[0]) }
}

/** Null when one of them is zero or too large to be exact. */
function numbersIn<Name extends string>({ groups }: RegExpExecArray, ...names: Name[]): Record<Name, number> | null {
  const numbers = names.map(name => [name, Number(groups?.[name])] as const)
  const areExact = numbers.every(([, number]) => Number.isSafeInteger(number) && number > 0)
  return areExact ? (Object.fromEntries(numbers) as Record<Name, number>) : null
}
