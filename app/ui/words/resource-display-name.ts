/** Labels that no rule below would find. */
const RESOURCE_DISPLAY_NAMES: Record<string, string> = {
  FractionWarKey_CovenOfMagic: 'Argonites Keys',
  Arena3X3ShopCurrency: 'Tag Arena shop currency',
  Arena3x3Token: 'Tag Arena Tokens',
  UsaPromoTicket: 'US Promo Tickets',
  ParticleSummon: 'Summon Particles',
}

/** How the names of one family read: "Orb_MagicLow" is "Magic Orbs (low)". */
interface Family {
  /** Words around those of the name itself. */
  before?: string[]
  after?: string[]
  /** One of these becomes the text in parentheses. */
  tiers?: string[]
  /** Where the tier stands: as the last word or part of the name, or as any part. */
  tierAs?: 'last word' | 'last part' | 'any part'
  /** The family has names of exactly one part. */
  onePart?: true
  /** The name may consist of its tier alone. */
  tierAlone?: true
}

const GRADES = ['Rare', 'Epic', 'Legendary', 'Mythical']
const DIFFICULTIES = ['Normal', 'Hard']

const families: Record<string, Family> = {
  Orb: { after: ['Orb'], tiers: ['Low', 'Mid', 'High'], tierAs: 'last word' },
  Medal: { after: ['Medal'], onePart: true },
  LiveArenaMedal: { after: ['Live', 'Arena', 'Medal'], onePart: true },
  Forge: { tiers: ['Rare', 'Epic', 'Leg'], tierAs: 'last word' },
  RelicCraftMaterial: { after: ['relic', 'material'], tiers: GRADES, tierAs: 'last part' },
  DoubleAscend: { onePart: true },
  FractionWarKey: { after: ['Key'], onePart: true },
  CursedCity: { before: ['Cursed', 'City'], tiers: DIFFICULTIES, tierAs: 'any part' },
  FoggyForest: { before: ['Foggy', 'Forest'], tiers: DIFFICULTIES, tierAs: 'any part' },
  Siege: { before: ['Siege'] },
  Academy: { before: ['Academy'] },
  ChampionJourney: { before: ['Champion', 'Journey'] },
  PlariumTicket: { before: ['Plarium', 'Ticket'], tiers: ['Silver', 'Gold'], tierAs: 'last part', tierAlone: true },
}

/** An English label for a resource, derived from the game's own name for it. */
export function resourceDisplayName(name: string | null | undefined, id: number): string {
  if (!name) return `Resource ${id}`
  const [first = '', ...rest] = name.split('_')
  return RESOURCE_DISPLAY_NAMES[name] ?? resourceFamilyName(first, rest) ?? phrase(wordsOf([first, ...rest]))
}

/** Null when the name does not follow the rule of its family. */
function resourceFamilyName(first: string, rest: string[]): string | null {
  const family = families[first]
  if (!family || rest.length === 0 || (family.onePart && rest.length > 1)) return null
  const { before = [], after = [], tiers = [], tierAs, tierAlone } = family
  const pieces = tierAs === 'last word' ? wordsOf(rest) : rest
  const at = pieces.findIndex(
    (piece, index) => tiers.includes(piece) && (tierAs === 'any part' || index === pieces.length - 1),
  )
  const tier = pieces[at]
  const remaining = pieces.filter((_, index) => index !== at)
  if (remaining.length === 0 && !tierAlone) return null
  const label = phrase([...before, ...wordsOf(remaining), ...after])
  return tier ? `${label} (${tier === 'Leg' ? 'legendary' : tier.toLowerCase()})` : label
}

/** "NetherSpiderEggs" has three words. */
function wordsOf(parts: string[]): string[] {
  return parts
    .join(' ')
    .replace(/([a-z\d])(?=[A-Z])/g, '$1 ')
    .split(/\s+/)
    .filter(Boolean)
}

/** The words as they are, the last one in its plural. */
function phrase(words: string[]): string {
  return [...words.slice(0, -1), ...words.slice(-1).map(plural)].join(' ')
}

const UNCOUNTED_WORDS = ['dust', 'essence', 'mana', 'energy', 'gold', 'silver']

function plural(word: string): string {
  if (UNCOUNTED_WORDS.includes(word.toLowerCase()) || /s$/i.test(word)) return word
  if (/(?:x|ch|sh)$/i.test(word)) return `${word}es`
  if (/[^aeiou]y$/i.test(word)) return `${word.slice(0, -1)}ies`
  return `${word}s`
}
