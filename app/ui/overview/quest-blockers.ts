import type { RoutineStatus } from '../../shared/routine.ts'
import type { DailyPolicy } from '../../shared/settings/daily-policy.ts'
import type { QuestRow } from '../../shared/snapshot/quests.ts'

const USE_GLYPHS = 5_364_003
const ASCEND_GEAR = 5_366_004
const USE_SILVER_KEYS = 5_362_005
const IN_PROGRESS = 20

/** What keeps an open quest from being worked, if anything does */
export function questBlocker(quest: QuestRow, isSupported: boolean, routine: RoutineStatus | null): string | null {
  const canStart = isSupported && quest.StateId === IN_PROGRESS
  const settings = canStart && routine?.policy ? questSettingsBlocker(quest.PrototypeId, routine.policy) : null
  if (settings) return settings
  if (quest.PrototypeId === USE_SILVER_KEYS) return routine?.doomTowerSilverQuestBlocker ?? null
  return routine?.forgeQuestBlockers?.[quest.QuestId] ?? null
}

function questSettingsBlocker(prototypeId: number, policy: DailyPolicy): string | null {
  const { dailyQuestsEnabled, glyphEnabled, glyphPolicy, gearAscensionEnabled } = policy
  if (!dailyQuestsEnabled) return null
  if (prototypeId === USE_GLYPHS && !glyphEnabled) return 'Enable the Glyph quest'
  if (prototypeId === USE_GLYPHS && !glyphPolicy) return 'Select Glyphs and a gear level'
  if (prototypeId === ASCEND_GEAR && !gearAscensionEnabled) return 'Enable the gear ascension quest'
  return null
}
