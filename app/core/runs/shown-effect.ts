import type { ActionRun, SummaryEvent } from '../../shared/action-runs.ts'
import { type ActionName, actionRow } from '../../shared/actions.ts'
import { advancedQuestArea, POTION_QUEST_PROTOTYPE } from '../../shared/quests/advanced-quests.ts'
import { isQuestComplete } from '../../shared/quests/quest-completion.ts'
import { findLine, readOnce } from '../../shared/read-once.ts'
import { resource } from '../../shared/resources.ts'
import { resourceAmount } from '../../shared/snapshot/reading.ts'
import type { DoomTowerDifficulty, QuestRow, SnapshotAccount, SnapshotState } from '../../shared/snapshot/snapshot.ts'

/** What shows of an account that a run had an effect. */
type Shown = Pick<SnapshotState, 'Account' | 'Quests'>

type Paying = Pick<ActionRun, 'action' | 'targetKey' | 'output' | 'summaries' | 'outcome'>

/** Whether the next run would find that this one has paid, so that it won't do so again. */
export function isPaymentShown(run: Paying, before: Shown, after: Shown): boolean {
  const quest = ownQuest(run, before, after)
  // As long as its quest stands where it stood, the next run would pay for the same.
  if (quest) return hasQuestGotOn(before, after, quest) && !isStillToCount(run, after)
  const refill = lastRefill(run)
  return changes(run.action, before, after).some(([earlier, now, type]) => {
    // Without tokens the next run would look for a refill, also when this one first fought with what there was.
    const isRefill = TOKENS.includes(type) && (earlier === 0 || refill)
    // Some tokens come by themselves, one by one.
    return isRefill ? now >= (Number(refill?.tokens) || 1) : now < earlier
  })
}

const TOKENS: readonly number[] = [resource.classicToken, resource.tagToken, resource.liveToken]

/** What the run tells of the last tokens that it took or bought. */
export function lastRefill({ summaries = [] }: Pick<ActionRun, 'summaries'>): SummaryEvent | undefined {
  return summaries.findLast(({ kind }) => kind.endsWith('-refill'))
}

/** Whether the game has counted anything towards one of the quests that are meant. */
export function hasQuestGotOn(
  before: Shown,
  after: Shown,
  isMeant: (quest: QuestRow) => boolean = () => true,
): boolean {
  const stages = new Map(before.Quests?.Quests.map(quest => [quest.QuestId, stageOf(quest)]))
  const hasGotOn = (quest: QuestRow) => stageOf(quest) > (stages.get(quest.QuestId) ?? Number.POSITIVE_INFINITY)
  return after.Quests?.Quests.some(quest => isMeant(quest) && hasGotOn(quest)) === true
}

/** The quest for which a run was made: unless that gets on, its price was paid in vain. Null for other work. */
export function ownQuest(run: Paying, before: Shown, after: Shown): ((quest: QuestRow) => boolean) | null {
  const { action } = run
  const id = questOf(run)
  if (id !== null) return ({ QuestId }) => QuestId === id
  // These choose their quest themselves. A visit to the dungeons that took no energy has mixed a potion.
  if (action === 'forge-craft') return ({ PrototypeId }) => advancedQuestArea(PrototypeId) === 'Forge'
  if (action !== 'dungeon-replay' || hasFoughtDungeon(run)) return null
  const hasMixed = (after.Account?.Energy ?? 0) >= (before.Account?.Energy ?? 0)
  return hasMixed ? ({ PrototypeId }) => PrototypeId === POTION_QUEST_PROTOTYPE : null
}

/** Of what was done several times for a quest, the game may show the last later. The engine tells how far it came. */
function isStillToCount({ outcome }: Paying, { Quests }: Shown): boolean {
  if (!outcome || !('result' in outcome) || !('countCollected' in outcome.result)) return false
  const { questId, countCollected } = outcome.result
  const quest = Quests?.Quests.find(({ QuestId }) => QuestId === questId)
  return quest !== undefined && !isQuestComplete(quest) && countOf(quest) < countCollected
}

/** The id of the quest for which a task works, where that is its target. */
export function questOf({ targetKey = '' }: { targetKey?: string | undefined }): number | null {
  const [, id] = /^quest:(\d+)/.exec(targetKey) ?? []
  return id === undefined ? null : Number(id)
}

/** Whether a run has fought a battle in a dungeon to its end. */
export const hasFoughtDungeon = readOnce(
  output => findLine(output, 'status=settled', /^dungeon-replay: status=settled\b/m) !== null,
)

/** What the action takes, as far as both samples have read it. */
function changes(action: ActionName, before: Shown, after: Shown): [earlier: number, now: number, type: number][] {
  const { takes = [] } = actionRow(action)
  return takes.flatMap(type => {
    const [earlier, now] = [before, after].map(({ Account }) => Account && leftOf(Account, type))
    return typeof earlier === 'number' && typeof now === 'number' ? [[earlier, now, type] as const] : []
  })
}

/** By what the next run finds how much is left to it, where that is not among the account's other balances. */
const readings = new Map<number, (account: SnapshotAccount) => number | null>([
  [resource.energy, ({ Energy }) => Energy],
  [resource.silver, ({ Silver }) => Silver],
  [resource.gem, ({ Gems }) => Gems],
  [resource.classicToken, ({ ClassicTokens }) => ClassicTokens],
  [resource.tagToken, ({ TagTokens }) => TagTokens],
  [resource.liveToken, ({ LiveTokens }) => LiveTokens],
  // These keys can be gone before the game shows where they went, and the next ones would go there, too.
  [resource.demonLordKey, ({ DemonLord }) => leftAfter(DemonLord.Difficulties, row => row.OwnAttack?.SpentKeys ?? 0)],
  [resource.doomTowerGoldKey, ({ DoomTower }) => leftAfter(DoomTower.Difficulties, passedFloors)],
])

function leftOf(account: SnapshotAccount, type: number): number | null {
  const read = readings.get(type)
  return read ? read(account) : resourceAmount(account, type)
}

/** Smaller with each that went there; null while the rows are not read. */
function leftAfter<Row>(rows: readonly Row[], gone: (row: Row) => number): number | null {
  return rows.length > 0 ? rows.reduce((left, row) => left - gone(row), 0) : null
}

function passedFloors({ Floors }: DoomTowerDifficulty): number {
  return Floors.filter(({ Passed }) => Passed).length
}

/**
 * Grows with everything that the game counts towards the quest. That it moves a quest on whose objective was reached, or
 * that the reward was claimed, is none of it.
 */
function stageOf(quest: QuestRow): number {
  return countOf(quest) + Number(isQuestComplete(quest))
}

function countOf({ Objectives }: QuestRow): number {
  return Objectives.reduce((sum, one) => sum + (one.CountCollected ?? 0) + (one.CurrentPoints ?? 0), 0)
}
