import type { ActionRun } from '../../shared/action-runs.ts'
import type { GearSellHistoryRow } from '../../shared/settings/gear-sell.ts'
import { fits, integerIn, isRecord } from '../../shared/shape.ts'

/** Gear that a fight dropped and that is still to be looked at, once the game is back at its Bastion. */
export interface GearVisit {
  pid: number
  sessionId: string
  /** Only a later read can show the gear. */
  after: number
  /** Not to be started before this instant. */
  checkAt: number
  /** The run that looks at it now. */
  runId: string | null
  /** How many pieces are left. */
  remaining: number
  canReadAgain: boolean
}

/** What the engine says of one look at new gear. */
interface GearReport {
  state: unknown
  examined: number
  sold: unknown
  kept: unknown
  items: Partial<GearSellHistoryRow>[]
}

const ACTION = 'post-fight-gear-sell'
const REREAD_MS = 5000

export function gearReports({ action, summaries = [] }: ActionRun): GearReport[] {
  if (action !== ACTION) return []
  return summaries
    .filter(({ kind, examined }) => kind === 'post-fight-gear' && fits(integerIn(1), examined))
    .map(({ state, examined, sold, kept, items }) => ({
      state,
      examined: examined as number,
      sold,
      kept,
      items: Array.isArray(items) ? items.filter(isRecord) : [],
    }))
}

export function gearNote({ examined, sold, kept, items }: GearReport): string {
  const names = items
    .filter(item => item.sold)
    .map(({ rankId, rarity, slot, id }) => `${rankId}★ ${rarity} ${slot} #${id}`)
  const which = names.length > 0 ? ` (${names.join(', ')})` : ''
  return `Post-fight gear: found ${examined}, sold ${sold}${which}, kept ${kept}.`
}

/** What is left to be looked at after a run that won some gear, or that looked at some. */
export function nextGearVisit(run: ActionRun, won: number, visit: GearVisit | null): GearVisit | null {
  const { pid, sessionId, status, outcome } = run
  const after = Date.parse(run.finishedAt as string)
  const next = { pid, sessionId, after, checkAt: after, runId: null }
  if (won > 0) {
    const earlier = visit?.sessionId === sessionId ? visit.remaining : 0
    return { ...next, remaining: Math.min(won + earlier, Number.MAX_SAFE_INTEGER), canReadAgain: true }
  }
  if (visit?.runId !== run.id) return visit
  const reports = gearReports(run)
  const seen = reports.filter(({ state }) => state === 'sold' || state === 'kept-all')
  const remaining = seen.reduce((left, { examined }) => left - examined, visit.remaining)
  const hasPaused = status === 'succeeded' && reports.at(-1)?.state === 'paused'
  const wasTurnedAway =
    status === 'not-executed' && outcome && 'error' in outcome && outcome.error.code === 'NAV_PRECONDITION_UNMET'
  const canGoOn = hasPaused || (visit.canReadAgain && (status === 'succeeded' || wasTurnedAway))
  if (remaining <= 0 || !canGoOn) return null
  const checkAt = hasPaused ? after : after + REREAD_MS
  return { ...next, checkAt, remaining, canReadAgain: hasPaused && visit.canReadAgain }
}
