import type { ObservedClientView } from '../../shared/observation.ts'
import { todaysAdvancedQuests } from '../../shared/quests/advanced-quests.ts'
import { isMarkedComplete, isQuestComplete } from '../../shared/quests/quest-completion.ts'
import type { QuestRow } from '../../shared/snapshot/quests.ts'
import { okSnapshot } from '../../shared/snapshot/reading.ts'
import { instantOf, utcDay } from '../../shared/time.ts'
import { describeClientStatus } from './client-status.ts'

export interface QuestProgress {
  label: 'Daily' | 'Advanced'
  /** Null when unreadable; `cause` then says why. So is `total`. */
  completed: number | null
  total: number | null
  claimed: number
  cause: string | null
}

/** How many of today’s quests are done. Half a reading is none. */
export function questProgress(label: QuestProgress['label'], client: ObservedClientView, now: number): QuestProgress {
  const unread = (cause: string): QuestProgress => ({ label, completed: null, total: null, claimed: 0, cause })
  const snapshot = okSnapshot(client.result)
  if (!snapshot) return unread(readFailure(client) ?? describeClientStatus(client, now).label)
  if (!isToday(snapshot.captured_utc, now)) return unread('Waiting for a quest sample after the daily reset.')
  const { Quests: reading, QuestsError } = snapshot.state
  if (QuestsError !== null) return unread(QuestsError)
  if (!reading) return unread('Quest list not read.')
  const isAdvanced = label === 'Advanced'
  if (reading.TotalCount !== reading.Quests.length || reading.Quests.some(quest => !isClassified(quest, isAdvanced)))
    return unread('Quest list or classification incomplete.')
  const quests = isAdvanced ? todaysAdvancedQuests(reading.Quests, now) : reading.Quests.filter(isDaily)
  if (!quests) return unread('An Advanced quest deadline was not read.')
  if (quests.length === 0)
    return unread(
      isAdvanced
        ? 'Waiting for the current Advanced quest roster.'
        : 'No observed Daily objectives; total unavailable.',
    )
  const isDone = isAdvanced ? isQuestComplete : isMarkedComplete
  return {
    label,
    completed: quests.filter(isDone).length,
    total: quests.length,
    claimed: quests.filter(quest => quest.PrizeGiven).length,
    cause: null,
  }
}

function readFailure({ error, result }: ObservedClientView): string | null {
  return error?.message ?? (result?.ok === false ? result.message : null)
}

function isToday(iso: string, now: number): boolean {
  const instant = instantOf(iso)
  return !Number.isNaN(instant) && utcDay(instant) === utcDay(now)
}

function isClassified({ CategoryId, PeriodicQuestGroupId }: QuestRow, isAdvanced: boolean): boolean {
  return CategoryId !== null && (isAdvanced || CategoryId !== 3 || PeriodicQuestGroupId !== null)
}

function isDaily({ CategoryId, PeriodicQuestGroupId }: QuestRow): boolean {
  return CategoryId === 3 && PeriodicQuestGroupId === 1
}

/** Why quests cannot be told; null when all can. */
export function questCauseText(daily: QuestProgress, advanced: QuestProgress): string | null {
  const causes = [daily, advanced].filter(({ total }) => total === null)
  if (causes.length === 2 && daily.cause === advanced.cause) return daily.cause
  return causes.map(({ label, cause }) => `${label}: ${cause}`).join(' · ') || null
}
