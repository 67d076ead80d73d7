import { boolean, either, having, integer, list, string } from '../../shared/shape.ts'
import { championName } from './champion-names.ts'
import { formatCount } from './figures.ts'
import { gearName, RARITIES } from './gear-names.ts'
import { counted, keysSpentSuffix, sentences } from './phrases.ts'
import { questDescription } from './quest-words.ts'
import { maybe, type SummaryTeller, teller } from './summary-teller.ts'

const progress = { countCollected: integer, countRequired: integer }
const quest = { questPrototypeId: integer, countRequired: integer }
const crafted = { inbox: boolean, questCredited: boolean }

/** Any other is named by its number. */
const AFFINITIES = [null, 'Magic', 'Force', 'Spirit', 'Void']
const RESILIENCE = 37

const soldItem = having({
  sold: boolean,
  rankId: integer,
  rarity: either(string, integer),
  slot: either(string, integer),
  id: integer,
})

/** Upgrades, crafts, sales and whatever else a quest asks for. */
export const questSummaries: Record<string, SummaryTeller> = {
  'tavern-feed': teller(
    {
      ...quest,
      affinity: integer,
      heroTypeId: integer,
      levelBefore: integer,
      levelAfter: integer,
      brewsRemaining: integer,
    },
    (fed, names) => {
      const affinity = AFFINITIES[fed.affinity] ?? `affinity ${fed.affinity}`
      const champion = championName(fed.heroTypeId, names)
      const brew = `Fed 1 ${affinity} brew to ${champion}: level ${fed.levelBefore} -> ${fed.levelAfter}.`
      return `Quest: ${questText(fed)}. ${brew} ${affinity} brews remaining: ${fed.brewsRemaining}.`
    },
  ),
  'tavern-upgrade': teller({ state: string, questPrototypeId: integer, ...progress }, upgrade => {
    const reached = progressText(upgrade)
    switch (upgrade.state) {
      case 'complete':
        return `Quest: ${questText(upgrade)} already complete${reached}.`
      case 'no-quest':
        return 'Tavern upgrade: no eligible tavern quest.'
      case 'no-champion':
        return `Tavern upgrade: no eligible level-1 champion${reached}.`
      case 'no-brew':
        return `Tavern upgrade: no matching brew stock${reached}.`
      default:
        return `Tavern upgrade: ${upgrade.state}${reached}.`
    }
  }),
  'artifact-upgrade': teller(
    { state: string, questPrototypeId: integer, ...progress, silverCost: integer, silverBalance: integer },
    upgrade => {
      const reached = progressText(upgrade)
      const cost = `Upgrade cost: ${upgrade.silverCost} silver.`
      const balance = `Silver balance: ${upgrade.silverBalance}.`
      switch (upgrade.state) {
        case 'complete':
          return `Quest: ${questText(upgrade)} already complete${reached}. ${balance}`
        case 'no-quest':
          return `Artifact upgrade: no eligible artifact upgrade quest. ${balance}`
        case 'no-artifact':
          return `Artifact upgrade: no eligible artifact or accessory${reached}. ${balance}`
        case 'no-silver':
          return `Artifact upgrade: not enough silver for the selected upgrade${reached}. ${cost} ${balance}`
        default:
          return sentences(`Artifact upgrade: ${upgrade.state}${reached}.`, upgrade.silverCost > 0 && cost, balance)
      }
    },
  ),
  'artifact-attempt': teller(
    {
      ...quest,
      countCollected: integer,
      isAccessory: boolean,
      artifactId: integer,
      rankId: integer,
      levelBefore: integer,
      levelAfter: integer,
      succeeded: boolean,
      silverCost: integer,
      silverBalance: integer,
    },
    attempt =>
      sentences(
        `Quest: ${questText(attempt)}.`,
        `${attempt.isAccessory ? 'Accessory' : 'Artifact'} ${attempt.artifactId}, rank ${attempt.rankId}: level ${attempt.levelBefore} -> ${attempt.levelAfter}.`,
        `Upgrade ${attempt.succeeded ? 'succeeded' : 'failed'}.`,
        `Cost: ${attempt.silverCost} silver; balance: ${attempt.silverBalance}.`,
        `Progress: ${attempt.countCollected}/${attempt.countRequired}.`,
      ),
  ),
  'forge-relic': teller({ ...crafted, relicResultId: integer }, ({ inbox, relicResultId, questCredited }) =>
    sentences(
      inbox ? `Crafted a Relic and sent it to inbox entry ${relicResultId}.` : `Crafted Relic ${relicResultId}.`,
      questCredited ? 'Advanced quest credited.' : 'Quest credit is unverified.',
    ),
  ),
  'forge-craft': teller(
    { ...crafted, setId: integer, rarityId: integer, rank: integer },
    ({ inbox, questCredited, setId, rarityId, rank }) => {
      const set = setId === RESILIENCE ? 'Resilience' : 'Perception'
      return sentences(
        `Crafted ${rarityId in RARITIES ? `${RARITIES[rarityId]} ` : ''}${set} gear at rank ${rank}${inbox ? ' and sent it to the inbox' : ''}.`,
        questCredited ? 'Advanced quest credited.' : 'No quest credit confirmed.',
      )
    },
  ),
  'post-fight-gear': teller(
    {
      state: string,
      examined: integer,
      sold: integer,
      kept: integer,
      silverEarned: integer,
      items: maybe(list(soldItem)),
      advancedQuest: maybe(having(progress)),
    },
    ({ state, examined, sold, kept, silverEarned, items, advancedQuest }) => {
      switch (state) {
        case 'no-gear':
          return 'Post-fight gear: no newly earned gear to examine.'
        case 'kept-all':
          return `Post-fight gear: kept all ${kept} newly earned ${kept === 1 ? 'piece' : 'pieces'}.`
        case 'sold': {
          const gone = (items ?? []).filter(item => item.sold)
          const named = gone.map(piece => `${gearName(piece)} #${piece.id}`)
          return sentences(
            `Post-fight gear: sold ${sold} (+${formatCount(silverEarned)} silver)${kept > 0 ? `, kept ${kept}` : ''}.`,
            gone.length > 0 && `${named.join(', ')}.`,
            advancedQuest != null &&
              `Advanced sale quest ${advancedQuest.countCollected}/${advancedQuest.countRequired}.`,
          )
        }
        case 'inspected':
          return `Post-fight gear inspect: examined ${counted(examined, 'piece')} (no sales submitted).`
        default:
          return `Post-fight gear: ${state} (examined ${examined}, sold ${sold}, kept ${kept}).`
      }
    },
  ),
  'iron-twins-quest': teller(
    { ...progress, observedSpend: maybe(integer) },
    ({ countCollected, countRequired, observedSpend }) =>
      `Iron Twins Advanced quest reached ${countCollected}/${countRequired}.${keysSpentSuffix(observedSpend, 'Fortress')}`,
  ),
  'grim-forest-energy-quest': teller(
    { ...progress, observedSpend: integer },
    ({ countCollected, countRequired, observedSpend }) =>
      `Grim Forest Advanced quest reached ${countCollected}/${countRequired} after using ${observedSpend} Distorted Energy.`,
  ),
}

function questText({ questPrototypeId, countRequired }: { questPrototypeId: number; countRequired: number }): string {
  return questDescription(questPrototypeId, countRequired) ?? `Unknown quest (${questPrototypeId})`
}

function progressText({ countCollected, countRequired }: { countCollected: number; countRequired: number }): string {
  return countRequired > 0 ? ` (${countCollected}/${countRequired})` : ''
}
