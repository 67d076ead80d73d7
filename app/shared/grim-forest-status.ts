import { difficulty } from './settings/difficulty.ts'
import {
  anything,
  boolean,
  type Infer,
  integerIn,
  inWords,
  isRecord,
  list,
  type Members,
  nullable,
  type RecordOf,
  record,
  rule,
  type Shape,
  textOf,
} from './shape.ts'

const MAX_SLOTS = 403
const MAX_HOLDS = 64
const object = rule<object>('an object', isRecord)

const amount = numberTo(1_000_000)
const slots = numberTo(MAX_SLOTS)
const gate = inWords(nullable(boolean), 'Grim Forest status carried a non-boolean gate.')

const difficultyRow = row('difficulty', {
  difficultyId: difficulty,
  grimCrowns: nullable(amount),
  leshunDefeated: gate,
  extraHighUnlocked: gate,
  completedSlots: nullable(slots),
  totalSlots: nullable(slots),
})

/** A boss that won several times in a row is left alone for the rest of the day. */
const bossHold = row('boss hold', {
  difficultyId: inWords(difficulty, 'Grim Forest status carried a boss hold for an unknown difficulty.'),
  bossKey: textTo(64),
  bossName: textTo(64),
  consecutiveLosses: required(numberTo(99)),
  dayUtc: textTo(32),
})

/** The game offers a choice that only the operator can make. */
const choiceHold = row('choice hold', {
  difficultyId: inWords(nullable(difficulty), 'Grim Forest status carried a choice hold for an unknown difficulty.'),
  slotId: inWords(nullable(integerIn(1, MAX_SLOTS)), 'Grim Forest status carried a choice hold for an unknown slot.'),
  kind: textTo(64),
  reason: textTo(512),
})

const status = {
  accountId: integerIn(1),
  distortedEnergy: nullable(amount),
  rotationRevision: required(numberTo(1_000_000_000)),
  difficulties: list(difficultyRow),
  bossLossHolds: list(inTurn(inWords(object, 'Grim Forest status carried an invalid boss hold.'), bossHold)),
  choicePopupHolds: list(inTurn(inWords(object, 'Grim Forest status carried an invalid choice hold.'), choiceHold)),
}

/** What has to be right before anyone asks whose status it is. */
export const grimForestPayload = inTurn(
  inWords(object, 'GRIM_FOREST_STATUS_INVALID: the status payload is not an object.'),
  formOf('payload', status),
)

const bothDifficulties = rule('two rows', rows => {
  const holds = (id: number) => (rows as unknown[]).some(one => isRecord(one) && one.difficultyId === id)
  return Array.isArray(rows) && rows.length === 2 && holds(1) && holds(2)
})

const holdList = inWords(
  list(anything, { max: MAX_HOLDS }),
  'GRIM_FOREST_STATUS_INVALID: the status hold lists are malformed or unbounded.',
)

/** How an account stands in the Grim Forest. Null is a value that the game did not show, never a zero. */
export const grimForestStatus = inTurn(
  record({
    ...loosely(status),
    difficulties: inWords(
      bothDifficulties,
      'GRIM_FOREST_STATUS_INVALID: the status must carry exactly the Normal and Hard difficulty rows.',
    ),
    bossLossHolds: holdList,
    choicePopupHolds: holdList,
  }),
  record(status),
)

export type GrimForestStatus = Infer<typeof grimForestStatus>

function numberTo(max: number): Shape<number> {
  return inWords(integerIn(0, max), 'Grim Forest status carried an out-of-bounds number.')
}

function textTo(max: number): Shape<string> {
  return required(inWords(textOf(1, max), 'Grim Forest status carried invalid text.'))
}

function required<T>(shape: Shape<T>): Shape<T> {
  const present = rule('there', value => value !== null)
  return inTurn(inWords(present, 'Grim Forest status carried an unexpected null.'), shape)
}

/** A fault of a row's form is told before one of its content. */
function row<const M extends Members>(what: string, members: M): Shape<RecordOf<M>> {
  return inTurn(formOf(what, members), record(members))
}

function formOf(what: string, members: Members): Shape<Record<string, unknown>> {
  return inWords(record(loosely(members)), `Grim Forest status ${what} has an unexpected shape.`)
}

function loosely(members: Members): Record<string, Shape<unknown>> {
  return Object.fromEntries(Object.keys(members).map(name => [name, anything]))
}

function inTurn<T>(first: Shape<unknown>, then: Shape<T>): Shape<T> {
  return { fault: value => first.fault(value) ?? then.fault(value) }
}
