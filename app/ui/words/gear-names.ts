import type { GearSellHistoryRow } from '../../shared/settings/gear-sell.ts'

export const RARITIES: Record<number, string> = { 3: 'Rare', 4: 'Epic', 5: 'Legendary', 6: 'Mythical' }

/** Such as "5★ Rare Boots". The engine names rarity and slot in a word, or by the game’s number. */
export function gearName({ rankId, rarity, slot }: Pick<GearSellHistoryRow, 'rankId' | 'rarity' | 'slot'>): string {
  const rarityWord = typeof rarity === 'string' ? rarity : (RARITIES[rarity] ?? `rarity ${rarity}`)
  return `${rankId}★ ${rarityWord} ${typeof slot === 'string' ? slot : `slot ${slot}`}`
}
