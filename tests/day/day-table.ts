import { type Offer, offers } from './offers.ts'
import type { GameDay, PlayedAccount } from './played-account.ts'

const NAMES = 32
const AMOUNTS = 14
const MOST_WORDS = 100

/** What each day of the game offered an account, what it took of that, and why it left the rest. */
export function dayTable({ player, days, routine }: PlayedAccount): string {
  const isOn = ({ area }: Offer) => area === 'Rewards' || routine?.activities[area] !== undefined
  const heads = days.map(({ from }) => new Date(from).toLocaleDateString('en', { weekday: 'long', timeZone: 'UTC' }))
  const rows = offers
    .filter(isOn)
    .map(offer => [
      `  ${offer.area}: ${offer.what}`,
      ...days.map(day => amountsOf(offer, day)),
      shortened(causeOf(offer, days)),
    ])
  const off = new Set(offers.filter(offer => !isOn(offer)).map(({ area }) => area))
  return [
    rowOf([player.name, ...heads]),
    ...rows.map(rowOf),
    ...(off.size > 0 ? [`  Off: ${[...off].join(', ')}`] : []),
  ].join('\n')
}

function amountsOf({ taken, left }: Offer, { from, until, first, last }: GameDay): string {
  const done = taken(last, until) - taken(first, from)
  return `${done} of ${done + left(last, until)}`
}

/** What the routine said at the end of the last day that left something. */
function causeOf({ area, left }: Offer, days: GameDay[]): string {
  const day = days.findLast(({ last, until }) => left(last, until) > 0)
  return (area !== 'Rewards' && day?.routine?.activities[area]?.cause) || ''
}

function rowOf([name = '', ...columns]: string[]): string {
  return [name.padEnd(NAMES), ...columns.map(column => column.padEnd(AMOUNTS))].join('  ').trimEnd()
}

function shortened(cause: string): string {
  const [line = ''] = cause.split('\n')
  return line.length > MOST_WORDS ? `${line.slice(0, MOST_WORDS)}…` : line
}
