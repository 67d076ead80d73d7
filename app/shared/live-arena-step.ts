import {
  boolean,
  fits,
  INT32_MAX,
  type Infer,
  integerIn,
  isRecord,
  list,
  type Members,
  matching,
  oneOf,
  record,
  rule,
  type Shape,
  string,
  textOf,
  where,
} from './shape.ts'
import { ticksAt } from './tick-counts.ts'
import { DAY_MS } from './time.ts'

const TICKS_PER_DAY = ticksAt(DAY_MS) - ticksAt(0)
/** The game's calendar ends with the year 9999. */
const LAST_TICK = ticksAt(Date.UTC(10_000, 0)) - 1n

const int32 = integerIn(0, INT32_MAX)
const positiveInt32 = integerIn(1, INT32_MAX)
/** Instants in ticks, as text: a number would not hold them exactly. */
const ticks = matching(/^[1-9]\d{0,18}$/)

/** One token refill in the inbox, and the game day on which it is claimed. */
const inboxClaimTarget = where(
  record({ itemId: positiveInt32, tokens: oneOf(5, 10), expiring: boolean, expiresTicks: ticks, resetTicks: ticks }),
  'a refill that expires after its day began',
  ({ expiresTicks, resetTicks }) => {
    const [expires, reset] = [BigInt(expiresTicks), BigInt(resetTicks)]
    return reset < expires && expires <= LAST_TICK && reset % TICKS_PER_DAY === 0n
  },
)

export type InboxClaimTarget = Infer<typeof inboxClaimTarget>

const rewardKind = oneOf('daily', 'regular', 'daily-win', 'milestone', 'seasonal-milestone', 'repeatable')
const target = where(textOf(1, 128), 'filled text', text => text.trim() !== '')
const noTarget = oneOf('')
const noRevision = oneOf(-1)

/** Instance ids of champions, each once. */
const champions = (min: number, max = min) => list(positiveInt32, { min, max, distinct: true })
const tokens = integerIn(0, 100)
const noTokens = oneOf(0)

/** There is only one place in the game where it can be done. */
const plain = { matchId: noTarget, revision: noRevision, tokens, championIds: champions(0) }
const inMatch = { matchId: target, revision: int32, tokens, championIds: champions(0) }

/** Everything that the engine can be asked to do in the Live Arena, with what each step must say. */
const steps = {
  /** Opens the Live Arena from the village. */
  open: plain,
  /** Closes the reward chest that covers the lobby. */
  'close-chest': plain,
  /** The kind of the reward stands as the target, its id as the revision. */
  'collect-reward': { ...inMatch, matchId: rewardKind },
  /** Ticks the box that keeps the Win Streak invitation away. */
  'win-streak-check': plain,
  'win-streak-cancel': plain,
  'claim-inbox-refill': { ...plain, tokens: noTokens, inbox: inboxClaimTarget },
  /** Buys tokens for gems, up to so many refills a day. */
  'buy-shop-refill': { ...plain, tokens: noTokens, maxGemRefills: integerIn(1, 8) },
  'find-opponent': plain,
  pick: { ...inMatch, championIds: champions(1, 2) },
  ban: { ...inMatch, championIds: champions(1) },
  leader: { ...inMatch, championIds: champions(1) },
  'enable-auto': inMatch,
  /** Dismisses the result that covers the screen of the match; the revision is the result, 1 or 2. */
  'finish-overlay': { ...inMatch, revision: oneOf(1, 2) },
  /** Dismisses the result screen. */
  finish: { ...inMatch, revision: integerIn(-1, INT32_MAX) },
} satisfies Record<string, Members>

const shapes = new Map(Object.entries(steps).map(([step, members]) => [step, record({ step: string, ...members })]))

export type LiveArenaStepName = keyof typeof steps

/** One step in the game, the way the engine receives it. */
export interface LiveArenaStep {
  step: LiveArenaStepName
  /** What the step aims at; empty where there is nothing to choose. */
  matchId: string
  /** The game's own counter at which the step was chosen, or -1. */
  revision: number
  /** What the account holds. */
  tokens: number
  championIds: number[]
  inbox?: InboxClaimTarget
  maxGemRefills?: number
}

export const liveArenaStep = rule<LiveArenaStep>('a Live Arena step', value => {
  const shape = isRecord(value) && shapes.get(value.step as string)
  return Boolean(shape) && fits(shape as Shape<unknown>, value)
})

/** Names the step in runs and cooldowns. The champions are not part of it. */
export function liveArenaStepKey({ step, revision, matchId, tokens, inbox, maxGemRefills }: LiveArenaStep): string {
  if (inbox) return inboxClaimKey(inbox)
  if (maxGemRefills) return `${step}:${maxGemRefills}`
  return `${step}:${revision}:${matchId}:${tokens}`
}

export function inboxClaimKey({ itemId, expiresTicks, resetTicks }: InboxClaimTarget): string {
  return `claim-inbox-refill:${itemId}:${expiresTicks}:${resetTicks}`
}
