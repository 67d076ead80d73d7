import type { Stocks } from '../feeds/workspace-mirror.ts'
import type { IconName } from '../look/icons.ts'
import { CardStock } from '../pieces/account-card.tsx'
import { formatCount, formatMillions } from '../words/figures.ts'

/** From here on energy no longer regenerates. */
const ENERGY_CAP = 130

const STOCKS = [
  { label: 'Energy', member: 'Energy', icon: 'energy' },
  { label: 'Silver', member: 'Silver', icon: 'silver' },
  { label: 'Gems', member: 'Gems', icon: 'gem' },
] as const satisfies { label: string; member: keyof Stocks; icon: IconName }[]

/** What the account can spend, as it was last read. */
export function AccountStocks({ stocks, stale }: { stocks: Stocks | null; stale: boolean }) {
  return STOCKS.map(({ label, member, icon }) => {
    const amount = stocks?.[member] ?? null
    const capped = member === 'Energy' && amount !== null && amount >= ENERGY_CAP
    const age = stale && amount !== null ? ' (stale)' : ''
    const title = `${label}: ${amount === null ? 'Unknown' : formatCount(amount)}${age}`
    return (
      <CardStock
        key={label}
        icon={icon}
        title={capped ? `${title} · At or above the regeneration cap` : title}
        capped={capped}
      >
        {amount !== null && amount >= 1_000_000 ? formatMillions(amount) : formatCount(amount)}
      </CardStock>
    )
  })
}
