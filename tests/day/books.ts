import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { resource } from '../../app/shared/resources.ts'
import { accountOf } from '../../app/shared/snapshot/reading.ts'
import type { AccountRecord } from '../../simulator/test-game.ts'
import type { WindowlessCore } from '../support/windowless-core.ts'

/** Something that both Corvane and the game write down. */
export interface BookEntry {
  what: string
  corvane: number
  game: number
  /**
   * By how much they may differ: what is paid and given between two reads of the game cancels out, and one of the day's
   * troubles has the engine tell of something that never happened.
   */
  tolerance: number
}

/** The window gets no more battles of an arena than these. */
const SHOWN_BATTLES = 50

const CLASSIC_ARENA = 3
const TAG_ARENA = 6

/** What is paid with, and the file in which that is counted from read to read. */
const payments: [what: string, type: number, file: string][] = [
  ['gold keys', resource.doomTowerGoldKey, 'daily-key-usage'],
  ['silver keys', resource.doomTowerSilverKey, 'daily-key-usage'],
  ['fortress keys', resource.fortressKey, 'daily-key-usage'],
  ['keys of the Cursed City', resource.cursedCityKey, 'resource-history'],
  ['Distorted Energy', resource.distortedEnergy, 'resource-history'],
]

export async function readBooks(core: WindowlessCore, game: AccountRecord): Promise<BookEntry[]> {
  const { id, battles, spent } = game
  const isSettled = ({ result }: { result: string }) => result === 'win' || result === 'loss'
  const classic = (await core.ask('getClassicArenaHistory', id)).filter(isSettled)
  const tag = (await core.ask('getTagArenaHistory', id)).filter(isSettled)
  const boss = await core.ask('getDemonLordHistory', id)
  const { clients } = await core.ask('getObservation')
  const liveWins = clients.find(({ result }) => accountOf(result)?.AccountId === id)?.dailyLiveArenaWins?.wins
  const entry = (what: string, corvane: number, game = 0, tolerance = 0) => ({ what, corvane, game, tolerance })
  const shown = (fought = 0) => Math.min(fought, SHOWN_BATTLES)
  return [
    entry('battles in the Classic Arena', classic.length, shown(battles[CLASSIC_ARENA]), 1),
    entry('series in the Tag Team Arena', tag.length, shown(battles[TAG_ARENA]), 1),
    entry('wins of the day in the Live Arena', liveWins ?? 0, game.liveArena.victories),
    entry('Demon Lord keys', boss.length, spent[resource.demonLordKey], 1),
    ...payments.map(([what, type, file]) =>
      entry(what, amountOut(join(core.profile, `${file}.sqlite`), id, type), spent[type], 2),
    ),
  ]
}

function amountOut(file: string, accountId: number, type: number): number {
  const database = new DatabaseSync(file, { readOnly: true })
  try {
    const query = 'select sum(amount_out) as total from resource_day where account_id = ? and resource_type_id = ?'
    return Number(database.prepare(query).get(accountId, type)?.total ?? 0)
  } finally {
    database.close()
  }
}
