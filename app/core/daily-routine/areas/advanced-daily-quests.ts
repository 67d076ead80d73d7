import { ACCESSORY_QUEST_PROTOTYPE } from '../../../shared/quests/advanced-quests.ts'
import { validGlyphPolicy } from '../../../shared/settings/daily-policy.ts'
import { isOfToday, openCount, questOfTheDay } from '../quest-of-the-day.ts'
import type { RoutineFacts } from '../routine-facts.ts'
import { AWAITS, GOES_ON, type RoutineRow, readyTask, refusedTask } from '../routine-tasks.ts'

const ASCENSION_QUEST = 5_366_004
const GLYPH_QUEST = 5_364_003

interface OpenQuest {
  questId: number
  targetKey: string
  collected: number
}

export function evaluateAccessoryUpgrade(facts: RoutineFacts): RoutineRow | null {
  const quest = openQuest(facts, ACCESSORY_QUEST_PROTOTYPE)
  if (!quest) return null
  const { collected, ...target } = quest
  return readyTask('artifact-upgrade', {
    ...target,
    progress: `${collected}/4 accessory upgrade attempts`,
    accessoryUpgrade: true,
  })
}

export function evaluateGearAscension(facts: RoutineFacts): RoutineRow | null {
  const quest = facts.policies.daily?.gearAscensionEnabled ? openQuest(facts, ASCENSION_QUEST) : null
  if (!quest) return null
  if (!facts.atBastion)
    return refusedTask('gear-ascension', ['Wait for Bastion before gear ascension.', AWAITS.bastion], GOES_ON)
  const { collected, ...target } = quest
  return readyTask('gear-ascension', { ...target, progress: `${collected}/1 gear ascensions` })
}

export function evaluateGlyphs(facts: RoutineFacts): RoutineRow | null {
  const { glyphEnabled, glyphPolicy } = facts.policies.daily ?? {}
  const quest = glyphEnabled && validGlyphPolicy(glyphPolicy) ? openQuest(facts, GLYPH_QUEST) : null
  if (!quest || !glyphPolicy) return null
  if (!facts.atBastion)
    return refusedTask('glyph-apply', ['Wait for Bastion before applying Glyphs.', AWAITS.bastion], GOES_ON)
  const { collected, questId, targetKey } = quest
  return readyTask('glyph-apply', {
    questId,
    // Each Glyph that the game has counted makes a new target.
    targetKey: `${targetKey}:${collected}`,
    progress: `${collected}/3 Glyphs credited`,
    glyphPolicy,
  })
}

function openQuest(facts: RoutineFacts, prototype: number): OpenQuest | null {
  const quest = isOfToday(facts) ? questOfTheDay(facts, prototype) : null
  const collected = quest && openCount(quest)
  return quest && collected !== null ? { questId: quest.QuestId, targetKey: `quest:${quest.QuestId}`, collected } : null
}
