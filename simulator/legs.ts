import { resource } from '../app/shared/resources.ts'
import type { Account } from './game/account.ts'
import type { Client } from './game/game.ts'
import { readPortraits, readProfile } from './profile.ts'
import { readClient, readClientWithRoster } from './snapshot.ts'

/** A refused read: it becomes the reply's status and `{ok: false, code, message}`. */
export class LegFailure extends Error {
  readonly status: number
  readonly code: string

  constructor(status: number, code: string, message: string) {
    super(message)
    this.status = status
    this.code = code
  }
}

type Leg = (client: Client, query: URLSearchParams, now: number, clock?: number) => unknown

/** What an observer answers, by the last word of the request's path. */
export const legs: Record<string, Leg> = {
  state: (client, _query, now, clock) => readClient(client, now, clock),
  roster: (client, _query, now, clock) => readClientWithRoster(client, now, clock),
  'glyph-stock': (client, query) => {
    const { id, glyphs } = accountOf(client, query.get('accountId'), 'GLYPH_STOCK')
    return { accountId: id, stock: glyphs }
  },
  profile: (client, query, now) => readProfile(client, accountOf(client, query.get('account'), 'PROFILE'), query, now),
  'hero-portraits': (client, query) => {
    const ids = (query.get('ids') ?? '').split(',').map(Number)
    if (ids.length > 64 || !ids.every(id => Number.isInteger(id) && id > 0))
      throw new LegFailure(400, 'HERO_PORTRAITS_INVALID', 'Name 1 to 64 champion families.')
    return readPortraits(client, ids)
  },
  'grim-forest-status': (client, query) => readGrimForest(accountOf(client, query.get('accountId'), 'GRIM_FOREST')),
  'cursed-city-status': (client, query) => {
    const status = readCursedCity(accountOf(client, query.get('accountId'), 'CURSED_CITY'))
    return query.get('quests') === '1' ? { ...status, questRewardsReady: false } : status
  },
}

/** The logged-in account, when it is the one that was asked for. */
function accountOf({ account }: Client, asked: string | null, area: string): Account {
  if (!account) throw new LegFailure(409, `${area}_ACCOUNT_UNREAD`, 'No account is logged in.')
  if (String(account.id) !== asked)
    throw new LegFailure(409, `${area}_ACCOUNT_MISMATCH`, `The client shows account ${account.id}, not ${asked}.`)
  return account
}

function readGrimForest({ id, stock, grimForest }: Account) {
  return {
    accountId: id,
    distortedEnergy: stock.amount(resource.distortedEnergy),
    rotationRevision: grimForest.rotation,
    difficulties: grimForest.difficulties.map((progress, index) => ({
      difficultyId: index + 1,
      ...progress,
      totalSlots: 403,
    })),
    bossLossHolds: [],
    choicePopupHolds: [],
  }
}

function readCursedCity({ id, stock, cursedCity }: Account) {
  return {
    accountId: id,
    rotationRevision: cursedCity.rotation,
    keys: stock.amount(resource.cursedCityKey),
    difficulties: cursedCity.difficulties.map((progress, index) => ({
      difficulty: index + 1,
      total: 101,
      ...progress,
      held: 0,
    })),
  }
}
