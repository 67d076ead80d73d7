import type { FieldsOf } from '../../shared/line-form.ts'
import { type Narrator, narrator } from './narrator.ts'
import { counted, keysSpentSuffix, sentences, spaced, stageSuffix } from './phrases.ts'

const TOWER_STATUS =
  'doom-tower-<place:block|rooms>: status=<status:dashed> stage=<stage:digits> difficulty=<difficulty:digits> expectedKeys=<expectedKeys:digits>[ run=<run>] observedSpend=<observedSpend:digits|->'

/** Iron Twins and the Doom Tower: battles that are paid with keys and go on in the background. */
export const battleNarrators: Narrator[] = [
  narrator('iron-twins: background handed off run=<run> stage=<stage> refill=<refill:armed|off>', fields => {
    const refill = fields.refill === 'armed' ? 'armed' : 'not armed'
    return `Iron Twins background battle handed off: stage ${fields.stage}, Sunday refill ${refill}.`
  }),
  narrator(
    'iron-twins-keys: run=<run> stage=<stage> day=<day> window=<window> status=<status> expected=<expected> observedSpend=<spend> refillGems=<gems>',
    ({ run, day, window, status, expected, spend, gems }) =>
      `Iron Twins keys settled: run ${run}, day ${day}, window ${window}, status: ${status}; expected ${expected}, observed spend ${spend}, ${gems} refill gems.`,
  ),
  narrator(
    'iron-twins-keys: run=<run> observedSpend=<spend> refillGems=<gems>',
    ({ run, spend, gems }) => `Iron Twins keys settled for run ${run}: observed spend ${spend}, ${gems} refill gems.`,
  ),
  narrator(
    'doom-tower: background handed off run=<run> stage=<stage>',
    ({ stage }) => `Doom Tower background battle handed off: stage ${stage}.`,
  ),
  // A special case of the tower's status lines below.
  narrator('doom-tower-block: status=silver-no-keys<more:rest>', noSilverKeys),
  narrator('doom-tower-silver: complete (0 silver keys remaining; waiting for the daily grant)', noSilverKeys),
  narrator(
    'doom-tower-silver: background handed off run=<run> stage=<stage:digits> multiplier=<multiplier:digits>[ battles=<battles:digits> expectedKeys=<expectedKeys:digits>]',
    ({ stage, multiplier, battles, expectedKeys }) =>
      sentences(
        `Started Doom Tower ${multiplier}× Super Raids${stageSuffix(stage)} in the background.`,
        battles !== undefined && `Planned ${counted(battles, 'battle')} for ${expectedKeys} silver keys.`,
      ),
  ),
  narrator(TOWER_STATUS, describeTowerStatus),
]

function noSilverKeys(): string {
  return 'Doom Tower silver farming complete: no silver keys remaining.'
}

const finishedFights: Record<string, { text: string; keys: string }> = {
  'boss-cleared': { text: 'Won the Doom Tower boss fight', keys: 'gold' },
  'boss-lost': { text: 'Lost the Doom Tower boss fight', keys: 'gold' },
  'room-won': { text: 'Won the Doom Tower secret room fight', keys: 'silver' },
  'room-lost': { text: 'Lost the Doom Tower secret room fight', keys: 'silver' },
  'silver-won': { text: 'Won a Doom Tower silver battle', keys: 'silver' },
  'silver-lost': { text: 'Lost a Doom Tower silver battle', keys: 'silver' },
}

function describeTowerStatus(fields: FieldsOf<typeof TOWER_STATUS>): string {
  const { place, status, expectedKeys } = fields
  const where = stageSuffix(fields.stage, fields.difficulty)
  const spend = fields.observedSpend === '-' ? null : fields.observedSpend
  const fight = finishedFights[status]
  if (fight) return `${fight.text}${where}.${keysSpentSuffix(spend, fight.keys)}`
  switch (status) {
    case 'silver-background':
      return `Started Doom Tower silver Super Raids${where} in the background. Expected cost is ${expectedKeys} silver keys.`
    case 'background-handed-off':
    case 'started':
      return `Started Doom Tower Auto-Climb${where} in the background.${keysSpentSuffix(spend, 'gold')}`
    case 'boss-unconfirmed':
      return `Could not verify the Doom Tower boss fight result${where}.`
    default:
      return `Doom Tower ${place === 'rooms' ? 'secret room' : 'run'} reported ${spaced(status)}${where}.`
  }
}
