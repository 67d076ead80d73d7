import { integer, string } from '../../shared/shape.ts'
import { keysSpentSuffix, stageSuffix } from './phrases.ts'
import { maybe, type SummaryTeller, teller } from './summary-teller.ts'

const stage = { stageId: integer, difficulty: maybe(integer), observedSpend: maybe(integer) }
const fight = { ...stage, result: maybe(string) }

/** Iron Twins and the Doom Tower, which are paid with keys. */
export const battleSummaries: Record<string, SummaryTeller> = {
  'iron-twins-pickup': teller(
    { observedSpend: maybe(integer), energyBefore: integer, energyAfter: integer },
    ({ observedSpend, energyBefore, energyAfter }) =>
      `Collected Iron Twins multibattle rewards.${keysSpentSuffix(observedSpend, 'Fortress')} Energy went from ${energyBefore} to ${energyAfter} during the run.`,
  ),
  'doom-tower-block': teller(
    stage,
    ({ stageId, difficulty, observedSpend }) =>
      `Recorded Doom Tower Auto-Climb key use${stageSuffix(stageId, difficulty)}.${keysSpentSuffix(observedSpend, 'gold')}`,
  ),
  'doom-tower-boss': towerFight('boss fight', 'gold'),
  'doom-tower-room': towerFight('secret room fight', 'silver'),
  'doom-tower-silver': teller(
    { ...fight, wonBattles: maybe(integer), completedBattles: maybe(integer) },
    ({ stageId, difficulty, observedSpend, result, wonBattles, completedBattles }) => {
      const where = stageSuffix(stageId, difficulty)
      const spent = keysSpentSuffix(observedSpend, 'silver')
      if (wonBattles != null && completedBattles != null)
        return `Won ${wonBattles} of ${completedBattles} Doom Tower silver battles${where}.${spent}`
      if (result === 'won') return `Won a Doom Tower silver battle${where}.${spent}`
      if (result === 'lost') return `Lost a Doom Tower silver battle${where}.${spent}`
      return `Doom Tower silver battle result unverified${where}.${spent}`
    },
  ),
}

const VERBS: Record<string, string> = { cleared: 'Won', won: 'Won', lost: 'Lost' }

function towerFight(what: string, key: string): SummaryTeller {
  return teller(fight, ({ stageId, difficulty, observedSpend, result }) => {
    const verb = VERBS[result ?? ''] ?? 'Could not verify'
    return `${verb} the Doom Tower ${what}${stageSuffix(stageId, difficulty)}.${keysSpentSuffix(observedSpend, key)}`
  })
}
