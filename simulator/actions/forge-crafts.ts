/*
 * Crafts one relic or artifact for an open advanced quest, within the recipes, slots and daily
 * attempts the player allows. The quest decides what is made, that decides the price, and only
 * when the whole price is in stock is an attempt written to the ledger. Materials are then spent,
 * the deeds counted for the quests, and the pending mark cleared.
 */
import { resource } from '../../app/shared/resources.ts'
import { type ForgePolicy, forgeDefaults } from '../../app/shared/settings/forge.ts'
import type { QuestRow } from '../../app/shared/snapshot/snapshot.ts'
import { ticksAt } from '../../app/shared/tick-counts.ts'
import { nextMidnight } from '../../app/shared/time.ts'
import { countDeed, type Deed, doing, isOpen, spend } from '../game/deeds.ts'
import { NothingDone, type Run } from './run.ts'

const ADVANCED = 16
const CHARM_CODE = 24
const RELIC_CODE = 46
const SLOT_MATERIALS = 25
const SILVER = 50_000
const MAGISTEEL = 601

const crafting: Deed = { Class: 'QuestCompletionByForge' }

/**
 * `used` counts for the day ending at `deadline` only. `pending` is set while a craft is under way
 * and null otherwise.
 */
interface CraftLedger {
  /** The game's instant of the end of the day that the rest is about. */
  deadline: string
  used: number
  creditHolds: number[]
  pending: { target: { accountId: number } } | null
}

/** Crafts what an open quest asks for, from what the player has approved. */
export async function craft(run: Run): Promise<void> {
  const { account } = run
  const policy = run.policy<ForgePolicy>('CORVA_FORGE_ROOT', 'settings.json', forgeDefaults)
  const deadline = String(ticksAt(nextMidnight(run.now)))
  const unused: CraftLedger = { deadline, used: 0, creditHolds: [], pending: null }
  const ledger = run.ledger('CORVA_FORGE_ROOT', 'attempt.json', unused)
  // A ledger with another deadline is from another day, so its attempts count as 0.
  const used = ledger.read().deadline === deadline ? ledger.read().used : 0
  const quest = account.quests.find(quest => quest.CategoryId === ADVANCED && isOpen(quest) && wantedBy(quest, policy))
  if (!quest || used >= policy.dailyAttempts)
    throw new NothingDone('FORGE_NOTHING_TO_CRAFT', 'No open quest has an approved recipe and an attempt left.')
  const isRelic = wantedBy(quest, policy) === 'relic'
  const price = priceOf(isRelic ? policy.relicSlots : [])
  // Every resource is checked before the first is spent, so a shortage never leaves a craft half
  // paid.
  const missing = [...price].find(([type, amount]) => account.stock.amount(type) < amount)
  if (missing) throw new NothingDone('FORGE_NO_MATERIALS', `There is too little of resource ${missing[0]}.`)
  const pending = { target: { accountId: account.id } }
  // The attempt is counted before the craft, so one that throws in the pause still uses it up and
  // leaves `pending` set. Spreading `unused` first clears what an earlier day left behind.
  ledger.change(content => void Object.assign(content, { ...unused, used: used + 1, pending }))
  await run.pass()
  for (const [type, amount] of price) spend(account, type, amount, run.now)
  // An artifact counts as two deeds, because `wantedBy` accepts it for either of two kinds of
  // quest.
  if (isRelic) countDeed(account, doing(RELIC_CODE), 1, run.now)
  else for (const deed of [crafting, doing(CHARM_CODE)]) countDeed(account, deed, 1, run.now)
  ledger.change(content => void Object.assign(content, { pending: null }))
  // The first approved recipe is used, and its thousands give the set: recipe 12345 belongs to set
  // 12.
  const [recipe = 0] = policy.recipeIds
  if (isRelic) run.summary('forge-relic', { inbox: false, relicResultId: account.nextGearId++, questCredited: true })
  else
    run.summary('forge-craft', {
      setId: Math.floor(recipe / 1000),
      rarityId: account.chance.between(4, 5),
      rank: account.chance.between(5, 6),
      inbox: false,
      questCredited: true,
    })
}

/** What has to be crafted for a quest, if the player has approved of it. */
function wantedBy({ Objectives: [objective] }: QuestRow, policy: ForgePolicy): 'artifact' | 'relic' | null {
  // The code decides between relic and artifact. A relic quest without approved slots gives null
  // and does not fall back to an artifact.
  if (objective?.Class === 'QuestCompletionByAction') {
    if (objective.Code === RELIC_CODE) return policy.relicSlots.length > 0 ? 'relic' : null
    return objective.Code === CHARM_CODE && policy.charmId > 0 && policy.recipeIds.length > 0 ? 'artifact' : null
  }
  return objective?.Class === crafting.Class && policy.recipeIds.length > 0 ? 'artifact' : null
}

/** A relic takes its materials slot by slot, an artifact the metal alone. */
function priceOf(relicSlots: number[]): Map<number, number> {
  // Silver is due in both cases. Slots 7, 7 and 9 add 50 of resource 7 and 25 of resource 9, since
  // repeated slots add up; an empty list means an artifact and adds 10 of `MAGISTEEL`.
  const price = new Map([[resource.silver as number, SILVER]])
  if (relicSlots.length === 0) price.set(MAGISTEEL, 10)
  for (const slot of relicSlots) price.set(slot, (price.get(slot) ?? 0) + SLOT_MATERIALS)
  return price
}
