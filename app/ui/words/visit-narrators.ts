import { dungeonName } from './dungeons.ts'
import { factionName } from './factions.ts'
import { formatCount } from './figures.ts'
import { glyphLabel } from './glyph-materials.ts'
import { type Narrator, narrator } from './narrator.ts'
import { counted, spaced } from './phrases.ts'

const endings: Record<string, string> = { win: 'Won', loss: 'Lost' }

/** What single visits come to: to a dungeon, a crypt, the Demon Lord’s chests, a piece of gear or a quest. */
export const visitNarrators: Narrator[] = [
  narrator(
    'dungeon-replay: status=settled region=<region:digits> stage=<stage:digits> energy=<energy:digits> result=<result>',
    ({ region, stage, energy, result }) =>
      `${endings[result] ?? 'Fought'} ${dungeonName(Number(region))} stage ${stage} for ${energy} energy.`,
  ),
  narrator(
    'dungeon-replay: status=mixed potion=<potion:digits> silver=<silver:digits>',
    ({ silver }) => `Mixed an affinity potion for ${formatCount(Number(silver))} silver.`,
  ),
  narrator(
    'dungeon-replay: status=<status:dashed><more:rest>',
    ({ status }) => `Dungeon replay reported ${spaced(status)}.`,
  ),
  narrator(
    'faction-wars: status=settled crypt=<crypt:digits> stage=<stage:digits> keys=<keys:digits> result=<result>',
    ({ crypt, stage, keys, result }) =>
      `${endings[result] ?? 'Fought'} stage ${stage} of the ${factionName(Number(crypt))} Crypt for ${counted(keys, 'key')}.`,
  ),
  narrator(
    'demon-lord-chests: claimed difficulties=<chests:digits>',
    ({ chests }) => `Claimed the Demon Lord chests of ${chests} ${chests === '1' ? 'difficulty' : 'difficulties'}.`,
  ),
  narrator('Demon Lord has no eligible key (<reason:step>).', ({ reason }) =>
    reason === 'all-targets-met'
      ? 'Every Demon Lord damage target is met.'
      : `Demon Lord has no eligible key (${spaced(reason)}).`,
  ),
  narrator('gear-ascension: status=credited quest=<quest:digits>', () => 'Ascended a piece of gear for its quest.'),
  narrator(
    'glyph-apply: status=credited quest=<quest:digits> glyph=<glyph:digits>',
    ({ glyph }) => `Applied the Glyph ${glyphLabel(Number(glyph))} for its quest.`,
  ),
  narrator('glyph-apply: status=spent<more:rest>', () => 'Applied a Glyph that its quest has not counted.'),
  narrator('glyph-apply: status=refused <sentence:text>', ({ sentence }) => `No Glyph applied. ${sentence}`),
  narrator('quest-claim: settled quest=<quest:digits>', () => 'Claimed the reward of a quest.'),
  narrator('doom-tower-reconcile: settled', () => 'Looked at the Doom Tower: its last boss fight is settled.'),
  narrator('live-arena: step=buy-shop-refill confirmed', () => 'Bought a Live Arena token refill in the shop.'),
  // These arenas write whole sentences.
  narrator('Classic Arena: <sentence:text>', ({ sentence }) => `Classic Arena: ${sentence}`),
  narrator(
    'Tag Arena: <tokens:digits> observed tokens cannot fund one series while keeping the reserve of <reserve:digits>; nothing is dispatched.',
    () => 'Tag Arena: too few tokens for a series.',
  ),
  narrator('Tag Arena: <sentence:text>', ({ sentence }) => `Tag Arena: ${sentence}`),
]
