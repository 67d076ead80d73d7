import { demonLordKeysUsedToday } from '../../shared/demon-lord-period.ts'
import { resource } from '../../shared/resources.ts'
import type { RunOrderArea } from '../../shared/run-order.ts'
import { resourceAmount } from '../../shared/snapshot/reading.ts'
import type { SnapshotAccount, SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import type { IconName } from '../look/icons.ts'

interface StockRow {
  label: string
  icon: IconName
  amount: (account: SnapshotAccount) => number | null
  /** Written beside the figure, where there is room */
  word?: 'Gold' | 'Silver'
  /** What regenerates at most */
  cap?: number
}

const keys = (type: number) => (account: SnapshotAccount) => resourceAmount(account, type)

/** What each area is paid with */
const AREA_STOCKS: Partial<Record<RunOrderArea, StockRow[]>> = {
  'Demon Lord': [{ label: 'Demon Lord keys', icon: 'key-demon', amount: keys(resource.demonLordKey) }],
  'Doom Tower': [
    { label: 'Gold keys', icon: 'key-tower', word: 'Gold', amount: keys(resource.doomTowerGoldKey) },
    { label: 'Silver keys', icon: 'key-tower', word: 'Silver', amount: keys(resource.doomTowerSilverKey) },
  ],
  'Iron Twins': [{ label: 'Fortress keys', icon: 'key-fortress', amount: keys(resource.fortressKey) }],
  'Classic Arena': [
    { label: 'Classic Arena tokens', icon: 'token-classic', amount: account => account.ClassicTokens, cap: 10 },
  ],
  'Tag Team Arena': [{ label: 'Tag Arena tokens', icon: 'token-tag', amount: account => account.TagTokens, cap: 10 }],
  'Live Arena': [{ label: 'Live Arena tokens', icon: 'token-live', amount: account => account.LiveTokens, cap: 5 }],
  'Cursed City (Sintranos)': [{ label: 'Cursed City keys', icon: 'key-city', amount: keys(resource.cursedCityKey) }],
}

/** A balance as its row shows it. Null was not read. */
export interface Stock extends Pick<StockRow, 'icon' | 'word'> {
  title: string
  amount: number | null
  /** Pips: those at hand, and those used or missing */
  full: number
  used: number
}

/** The Demon Lord’s pips stand for his six difficulties. */
const MAX_KEY_PIPS = 6

export function areaStocks(area: RunOrderArea, snapshot: SnapshotEnvelope | null, now: number): Stock[] {
  const account = snapshot?.state.Account
  return (AREA_STOCKS[area] ?? []).map(({ label, icon, word, cap = 0, amount: read }) => {
    const amount = account ? read(account) : null
    const stock = { icon, word, amount, title: `${label}: ${amount ?? 'Not read'}` }
    if (area !== 'Demon Lord')
      return { ...stock, full: Math.min(cap, amount ?? 0), used: amount === null ? 0 : Math.max(0, cap - amount) }
    const used = demonLordKeysUsedToday(snapshot, now)
    return {
      ...stock,
      title: `${stock.title}${amount === null ? '' : ' available'} · Used today: ${used ?? 'Not read'}`,
      full: Math.min(MAX_KEY_PIPS, amount ?? 0),
      used: Math.min(MAX_KEY_PIPS, used ?? 0),
    }
  })
}
