import { DEMON_LORD_RESET_WINDOW, demonLordKeysUsedToday } from '../../shared/demon-lord-period.ts'
import { resource } from '../../shared/resources.ts'
import { resourceAmount } from '../../shared/snapshot/reading.ts'
import type { FactionWarsReading, SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { instantOf, utcDay } from '../../shared/time.ts'
import type { IconName } from '../look/icons.ts'
import { factionName } from '../words/factions.ts'

interface KeyStock {
  id: number
  label: string
  icon: IconName
  available: number | null
  used: number | null
  title?: string
  /** How it is known what was used */
  usedTitle?: string
}

/** What was spent of each resource since midnight */
export type UsedToday = Partial<Record<number, number>>

const OBSERVED = 'Observed balance decreases since 00:00 UTC'

/** The keys and attempts of the day; those of the crypts only while the open ones are known. */
export function keyStocks(snapshot: SnapshotEnvelope | null, usedToday: UsedToday, now: number): KeyStock[] {
  const account = snapshot?.state.Account
  const stock = (id: number, label: string, icon: IconName): KeyStock => ({
    id,
    label,
    icon,
    available: resourceAmount(account, id),
    used: usedToday[id] ?? null,
    usedTitle: OBSERVED,
  })
  return [
    stock(resource.fortressKey, 'Fortress keys', 'key-fortress'),
    {
      ...stock(resource.demonLordKey, 'Demon Lord keys', 'key-demon'),
      used: demonLordKeysUsedToday(snapshot, now),
      usedTitle: undefined,
      title: `Observed boss period, with a reset window of ${DEMON_LORD_RESET_WINDOW}`,
    },
    stock(resource.battleTicket, 'Multibattle attempts', 'ticket'),
    ...(openFactionWarsKeyIds(account?.FactionWars, now) ?? []).map(id =>
      stock(id, `${factionName(id)} keys`, 'key-crypt'),
    ),
  ]
}

/** Null when the schedule is not that of today. */
export function openFactionWarsKeyIds(schedule: FactionWarsReading | undefined, now: number): number[] | null {
  if (schedule?.Error !== null || schedule.DayUtc !== utcDay(now)) return null
  return now < instantOf(schedule.ValidUntilUtc) ? schedule.OpenKeyResourceTypeIds : null
}
