import { DAY_MS, HOUR_MS, MINUTE_MS, utcDay } from '../../app/shared/time.ts'
import { BASTION } from '../../simulator/game/game.ts'
import type { TestGame } from '../../simulator/test-game.ts'
import { sleepMachine } from './fast-clock.ts'
import type { PlayedAccount } from './played-account.ts'

/** The client and the account that a trouble befalls. */
interface Victim {
  game: TestGame
  pid: number
  account: number
}

/** Something that goes wrong in the course of a day. */
interface Trouble {
  /** The time of day. */
  at: string
  what: string
  /** The name of the player; all of them unless given. */
  player?: string
  /** For so many minutes at the most the account may do nothing because of it. */
  minutes: number
  begin(victim: Victim): unknown
  /** After half of that time. */
  end?(victim: Victim): unknown
}

/** What costs the most when it is done twice, and comes up about then. */
const LATE = ['demon-lord-daily', 'market-shards', 'tag-arena-farm'] as const

const troubles: Trouble[] = [
  {
    at: '09:10',
    what: 'The game ends and is started again; the account is started after five minutes more',
    player: 'Arenas',
    minutes: 14,
    begin: ({ game, pid }) => game.change({ clients: { [pid]: null } }),
    end: ({ game, pid, account }) =>
      game.change({ clients: { [pid]: { account, answers: { state: { afterMs: 3000 } } } } }),
  },
  {
    at: '10:58',
    what: 'The game shows late what commands did',
    player: 'Everything',
    minutes: 7,
    begin: ({ game, account }) => {
      for (const action of LATE) game.spoil({ account, action, effect: 'late', effectAfterMs: 10_000 })
    },
  },
  {
    at: '11:20',
    what: 'Somebody logs in to the account elsewhere for a while',
    player: 'Keys',
    minutes: 20,
    begin: ({ game, pid }) => game.change({ clients: { [pid]: { account: null } } }),
    end: ({ game, pid, account }) => game.change({ clients: { [pid]: { account } } }),
  },
  {
    at: '13:00',
    what: 'The engine dies in the middle of a command',
    player: 'Everything',
    minutes: 7,
    begin: ({ game, account }) => game.spoil({ account, diesAfterMs: 6000 }),
  },
  {
    at: '14:00',
    what: 'A command never ends',
    player: 'Energy',
    minutes: 25,
    begin: ({ game, account }) => game.spoil({ account, report: 'never' }),
  },
  {
    at: '15:00',
    what: 'The game can’t be read',
    player: 'Keys',
    minutes: 10,
    begin: ({ game, pid }) => game.change({ clients: { [pid]: { answers: { state: { never: true } } } } }),
    end: ({ game, pid }) => game.change({ clients: { [pid]: { answers: { state: { never: null, afterMs: 3000 } } } } }),
  },
  {
    at: '15:58',
    what: 'A search for an opponent shows late',
    player: 'Arenas',
    minutes: 5,
    begin: ({ game, account }) => game.spoil({ account, step: 'find-opponent', effect: 'late', effectAfterMs: 4000 }),
  },
  {
    at: '17:00',
    what: 'The machine sleeps for an hour',
    minutes: 65,
    begin: () => sleepMachine(HOUR_MS),
  },
  {
    at: '19:00',
    what: 'The game says that a command succeeded, and nothing has changed',
    player: 'Everything',
    minutes: 7,
    begin: ({ game, account }) => game.spoil({ account, effect: 'none' }),
  },
  {
    at: '23:50',
    what: 'An offer that nobody knows opens over the Bastion',
    player: 'Everything',
    minutes: 5,
    begin: ({ game, pid }) =>
      game.change({ clients: { [pid]: { screens: [...BASTION, 'MidnightOfferDialogContext'] } } }),
  },
  {
    at: '23:58',
    what: 'An observer dies',
    player: 'Arenas',
    minutes: 4,
    begin: ({ game, pid }) => game.change({ clients: { [pid]: { answers: { observe: { exit: 1 } } } } }),
    end: ({ game, pid }) => game.change({ clients: { [pid]: { answers: { observe: null } } } }),
  },
]

/** A trouble of a certain day. */
export interface ComingTrouble extends Trouble {
  beginsAt: number
  state: 'coming' | 'here' | 'over'
  /** When it changed something in the game. */
  changes: number[]
}

/** Each comes once in the 24 hours after an instant. */
export function troublesAfter(instant: number): ComingTrouble[] {
  return troubles.map(trouble => {
    const today = Date.parse(`${utcDay(instant)}T${trouble.at}Z`)
    return { ...trouble, beginsAt: today < instant ? today + DAY_MS : today, state: 'coming', changes: [] }
  })
}

/** Lets a trouble begin or end when its time has come. */
export function meet(trouble: ComingTrouble, accounts: readonly PlayedAccount[], game: TestGame): void {
  const { at, what, player, minutes, beginsAt, state, begin, end } = trouble
  const befallen = accounts.find(account => account.player.name === player) ?? accounts[0]
  const endsAt = beginsAt + (minutes / 2) * MINUTE_MS
  if (!befallen || state === 'over' || Date.now() < (state === 'coming' ? beginsAt : endsAt)) return
  const victim = { game, pid: befallen.pid, account: befallen.accountId }
  trouble.changes.push(Date.now())
  if (state === 'coming') {
    console.log(`${at}  ${player ?? 'All'}: ${what}.`)
    begin(victim)
  } else end?.(victim)
  trouble.state = state === 'coming' ? 'here' : 'over'
}

/** Whether an account may still do nothing because of it. */
export function holdsUp({ player, minutes, beginsAt }: ComingTrouble, name: string, now: number): boolean {
  return (player ?? name) === name && now >= beginsAt && now < beginsAt + minutes * MINUTE_MS
}
