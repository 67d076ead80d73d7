import { type FieldsOf, lineForm } from '../../shared/line-form.ts'
import { type Narrator, narrator } from './narrator.ts'
import { counted, spaced } from './phrases.ts'

export const SHOP_SETTLEMENT =
  'shop-rewards: settled claims=<claims:digits> (<items:inside>) unsupported=<unsupported> remaining=<remaining>'

export const rewardNarrators: Narrator[] = [
  narrator(
    'multibattle-rewards: settled run=<run> (Campaign <won:digits>/<planned:digits>)',
    ({ won, planned }) => `Collected Campaign multibattle rewards. ${won} of ${planned} quest victories recorded.`,
  ),
  narrator('multibattle-rewards: settled[ run=<run>]', () => 'Collected multibattle rewards.'),
  narrator(
    'multibattle-rewards: deferred (battle active)',
    () => 'Multibattle rewards deferred: a battle is still active.',
  ),
  narrator(
    'multibattle-rewards: retired run=<run> observed=<observed> liveRun=<liveRun>',
    ({ run, observed, liveRun }) =>
      `Multibattle rewards run ${run} retired: observed ${observed}, live run ${liveRun}.`,
  ),
  narrator(
    'playtime-rewards: settled claims=0[ (nothing claimable)]',
    () => 'Playtime rewards settled: nothing claimable.',
  ),
  narrator(
    'playtime-rewards: settled claims=<claims:digits> (regular=<regular:inside> plarium=<plarium:inside>) remaining=<remaining>',
    ({ claims, regular, plarium, remaining }) =>
      `Playtime rewards settled: ${claims} claim(s); regular ${regular}, Plarium ${plarium}, ${remaining} remaining.`,
  ),
  narrator(
    'playtime-rewards: settled claims=<claims:digits> (<text:text>)',
    ({ claims, text }) => `Playtime rewards settled: ${claims} claim(s) (${text}).`,
  ),
  narrator('playtime-rewards: deferred', () => 'Playtime rewards deferred.'),
  narrator(
    'STEP_OUTCOME_AMBIGUOUS: Shop reward <name> id=<id> key=<key> did not reconcile within the bounded read-back; the outcome is unknown and the claim is never replayed.',
    () => 'Could not verify the shop reward claim. (STEP_OUTCOME_AMBIGUOUS)',
  ),
  narrator(
    'shop-rewards: submitted <name:shortest> id=<id> key=<key>; verifying the same item.',
    ({ name, id, key }) => `Shop reward submitted: ${name} (id ${id}, key ${key}); verifying the same item.`,
  ),
  narrator(SHOP_SETTLEMENT, describeShopSettlement),
  narrator('shop-rewards: deferred', () => 'Shop rewards deferred.'),
  narrator('gem-mine: deferred', () => 'Gem mine collection deferred.'),
  narrator('gem-mine: settled collected=0', () => 'Gem mine has no gems ready to collect.'),
  narrator(
    'gem-mine: settled collected=<gems:digits>',
    ({ gems }) => `Collected ${counted(gems, 'gem')} from the mine.`,
  ),
  narrator('multibattle-rewards: idle/no-op', () => 'There are no multibattle rewards to collect.'),
  narrator(
    '<arena:classic|tag>-arena-weekly: <state:idle|deferred> amount=0',
    ({ arena }) => `There is no weekly ${arena === 'tag' ? 'Tag Team' : 'Classic'} Arena reward to collect.`,
  ),
  narrator('classic-arena-weekly: collected amount=1', () => 'Collected the weekly Classic Arena chest.'),
  narrator(
    'tag-arena-weekly: collected amount=<amount:digits>',
    ({ amount }) => `Collected ${amount} Gold Bars from the weekly Tag Team Arena reward.`,
  ),
]

const readItem = lineForm('<name>=<count:digits>')

/** The items read "daily-gift=2 mystery-shard=0"; what was not claimed is left out. */
function describeShopSettlement(fields: FieldsOf<typeof SHOP_SETTLEMENT>): string {
  const { claims, items, unsupported, remaining } = fields
  const claimed = items
    .split(' ')
    .map(readItem)
    .flatMap(item => (item && Number(item.count) > 0 ? `${item.count} ${spaced(item.name)}` : []))
  const list = claimed.length > 0 ? ` (${claimed.join(', ')})` : ''
  return `Shop rewards settled: ${claims} claim(s)${list}; ${unsupported} unsupported, ${remaining} left for the next run.`
}
