/*
 * Does one step of the Grim Forest for each call and prints a line that tells how it went. The
 * screen the client shows picks the handler, and the handler changes the account, the client's
 * screens and the ledger files. The round is village, map, team, battle, result and back to the
 * map, until the energy is out. The battle's screens have no handler, so a call during a battle is
 * refused. A slot counts as completed either when a reveal meets nobody or when the result is
 * dismissed.
 */
import { resource } from '../../app/shared/resources.ts'
import { grimForestDefaults } from '../../app/shared/settings/grim-forest.ts'
import { spend } from '../game/deeds.ts'
import { BASTION } from '../game/game.ts'
import { VENDOR_CURRENCIES } from '../game/stock.ts'
import { BATTLE_STEPS, NothingDone, type Run } from './run.ts'

const FOLDER = 'CORVA_GRIM_FOREST_HISTORY'
const MAP = ['FoggyForestMapContext', 'FoggyForestHUDContext']
const TEAM = ['HeroesSelectionFoggyForestDialogContext']
const RESULT = ['BattleFinishFoggyForestDialogContext']
const BATTLE = ['BattleViewContext', 'BattleHUDContext']
const DAILY_ENERGY = 20

/** What a step came to, in the words of the engine's line about it. */
interface Step {
  action: string
  code: string
  finish?: string
  result?: string
}

/** What there is to do on each screen; the first that is open decides. */
const steps: [screen: string, act: (run: Run) => Promise<Step>][] = [
  ['BattleFinishFoggyForestDialogContext', dismissResult],
  ['HeroesSelectionFoggyForestDialogContext', startBattle],
  ['FoggyForestMapContext', explore],
  ['VillageContext', enter],
]

/** Does the one next thing in the Grim Forest. */
export async function stepInForest(run: Run): Promise<void> {
  const { client } = run
  const energy = shownEnergy(run)
  // While only the battle's screens are open nothing is found, and the empty list leaves act
  // undefined.
  const [, act] = steps.find(([screen]) => client.screens.includes(screen)) ?? []
  if (!act) {
    tell(run, 'refused', { action: 'none', code: 'GRIM_FOREST_BATTLE_ACTIVE' }, energy)
    throw new NothingDone('GRIM_FOREST_BATTLE_ACTIVE', 'A battle is still running.')
  }
  await run.pass()
  // The act is over before tell runs, so the line shows slot and energy after it. An act that
  // throws leaves no line with status=complete.
  tell(run, 'complete', await act(run), energy)
}

function tell(run: Run, status: string, { action, code, finish = '-', result = '-' }: Step, before: number): void {
  const { id, grimForest } = run.account
  const energy = shownEnergy(run)
  // A reveal that raises completedSlots from 3 to 4 prints slot=5. With 17 energy left spentToday
  // is 3, and with more than 20 it stays 0.
  run.print(
    `grim-forest: status=${status} action=${action} code=${code} account=${id} difficulty=${difficultyOf(run)} ` +
      `slot=${placeOf(run).completedSlots + 1} rotation=${grimForest.rotation} energy=${before}->${energy} ` +
      `spentToday=${Math.max(0, DAILY_ENERGY - energy)} finish=${finish} result=${result} bossHeld=false`,
  )
}

/** The engine sees what the game shows, and that may be late. */
function shownEnergy({ client, account }: Run): number {
  return (client.account ?? account).stock.amount(resource.distortedEnergy)
}

function difficultyOf(run: Run): 1 | 2 {
  return run.policy(FOLDER, 'policy.json', grimForestDefaults).preferredDifficulty
}

function placeOf(run: Run) {
  // Difficulty 1 lies at index 0 and difficulty 2 at index 1.
  const place = run.account.grimForest.difficulties[difficultyOf(run) - 1]
  if (!place) throw new Error('The forest has two difficulties.')
  return place
}

async function enter(run: Run): Promise<Step> {
  if (run.account.stock.amount(resource.distortedEnergy) < 1)
    throw new NothingDone('GRIM_FOREST_ENERGY_INSUFFICIENT', 'There is no Distorted Energy.')
  return navigate(run, 'enter', MAP, 'bastion-entry')
}

async function navigate(run: Run, operation: string, screens: string[], action: string): Promise<Step> {
  run.client.screens = screens
  run.print(`game-readback: operation=grim-forest-${operation} outcome=Ready reads=2 discarded=0 elapsedMs=40`)
  return { action, code: 'GRIM_FOREST_NAVIGATION_OBSERVED' }
}

/** Spends what the vendor takes, goes to meet an enemy, uncovers more of the map, or leaves when energy is out. */
async function explore(run: Run): Promise<Step> {
  const { account, client, now } = run
  const { grimForest, stock, chance } = account
  if (VENDOR_CURRENCIES.some(currency => stock.amount(currency) > 0)) {
    // Whole amounts go, or the same branch would be chosen again at the next step.
    for (const currency of VENDOR_CURRENCIES) stock.spend(currency, stock.amount(currency), now)
    return { action: 'vendor-purchase', code: 'GRIM_FOREST_VENDOR_PURCHASED' }
  }
  // This comes before the energy check, because the reveal has already paid for the enemy; the
  // last energy can still lead to a battle.
  if (grimForest.isMet) {
    client.screens = TEAM
    return { action: 'open-team', code: 'GRIM_FOREST_TEAM_OPENED' }
  }
  if (stock.amount(resource.distortedEnergy) < 1) return navigate(run, 'leave', BASTION, 'bastion-return')
  const entries = run.ledger<{ entries: object[] }>(FOLDER, 'grim-forest-energy.json', { entries: [] })
  // The entry is on file as pending before the energy goes, and is settled only after the reveal.
  entries.change(({ entries }) => void entries.push({ status: 'pending', observedSpend: null }))
  spend(account, resource.distortedEnergy, 1, now)
  grimForest.isMet = chance.happens(0.3)
  if (!grimForest.isMet) placeOf(run).completedSlots++
  // Each change reads the file anew, so the entry is found again as the last one and not by
  // reference.
  entries.change(({ entries }) => void Object.assign(entries.at(-1) ?? {}, { status: 'settled', observedSpend: 1 }))
  return { action: 'reveal', code: 'GRIM_FOREST_REVEAL_RECONCILED' }
}

/** The battle goes on by itself, up to its result. */
async function startBattle(run: Run): Promise<Step> {
  const { client, now, game } = run
  client.screens = BATTLE
  client.upcoming = { at: now + BATTLE_STEPS * game.stepTime(), screens: RESULT }
  // The slot under attack is the one after those completed: with 3 completed it is 4. It is not
  // counted until the result is dismissed.
  holds(run).change(ledger => void Object.assign(ledger, { pendingFight: { slot: placeOf(run).completedSlots + 1 } }))
  return { action: 'team', code: 'GRIM_FOREST_TEAM_RECONCILED' }
}

async function dismissResult(run: Run): Promise<Step> {
  run.client.screens = MAP
  // If this stayed true, the map would open the team again for an enemy already beaten.
  run.account.grimForest.isMet = false
  placeOf(run).completedSlots++
  holds(run).change(ledger => void Object.assign(ledger, { pendingFight: null }))
  return { action: 'finish-dismiss', code: 'GRIM_FOREST_FINISH_DISMISSED', finish: 'matched', result: 'Victory' }
}

function holds(run: Run) {
  return run.ledger(FOLDER, 'grim-forest-holds.json', { bosses: [], uncertainHolds: [], pendingFight: null })
}
