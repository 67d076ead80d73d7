import type { ActionRun } from '../../shared/action-runs.ts'
import {
  DAILY_QUEST_HANDLERS,
  deadlineCause,
  isDailyQuest,
  isDailyQuestComplete,
  shapeCause,
} from '../../shared/quests/daily-quests.ts'
import type { QuestRow } from '../../shared/snapshot/quests.ts'
import { isValidated } from '../../shared/snapshot/reading.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { instantOf } from '../../shared/time.ts'
import { runningRunsFor } from './action-words.ts'

/** `held`: the routine could work it, but not from this reading. */
type DailyQuestStatus = 'complete' | 'unsupported' | 'held' | 'supported'

export interface DailyQuestRow {
  status: DailyQuestStatus
  deadline: string | null
  anchorId: string | null
}

interface DailyQuestReading {
  snapshot: SnapshotEnvelope | null
  runs: ActionRun[]
  pid: number
  attached: boolean
  sampleAge: number | null
  now: number
  /** The greatest sample age to go by. */
  freshness: number
}

export function buildDailyQuestRows(reading: DailyQuestReading): DailyQuestRow[] {
  const { snapshot, now } = reading
  const quests = snapshot?.state.Quests?.Quests ?? []
  const withheld = isWithheld(reading)
  const capturedAt = instantOf(snapshot?.captured_utc)
  return quests.filter(isDailyQuest).map(quest => {
    const workable = !withheld && quest.StateId === 20 && !deadlineCause(quest.TimeDeadlineUtc, capturedAt, now)
    return {
      status: statusOf(quest, workable),
      deadline: quest.TimeDeadlineUtc,
      anchorId: DAILY_QUEST_HANDLERS[quest.PrototypeId]?.anchorId ?? null,
    }
  })
}

function statusOf(quest: QuestRow, workable: boolean): DailyQuestStatus {
  if (isDailyQuestComplete(quest)) return 'complete'
  if (shapeCause(quest)) return 'unsupported'
  return workable && quest.Objectives[0]?.CurrentPoints != null ? 'supported' : 'held'
}

function isWithheld({ snapshot, runs, pid, attached, sampleAge, freshness }: DailyQuestReading): boolean {
  const state = snapshot?.state
  return (
    !attached ||
    snapshot?.pid !== pid ||
    state?.QuestsError !== null ||
    !isValidated(state) ||
    !state.Account ||
    sampleAge === null ||
    !(sampleAge >= 0 && sampleAge <= freshness) ||
    runningRunsFor(runs, pid, state.Account.AccountId).length > 0
  )
}
