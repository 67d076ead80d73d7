import type { Client } from './game/game.ts'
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

type Leg = (client: Client, query: URLSearchParams, now: number) => unknown

/** What an observer answers, by the last word of the request's path. */
export const legs: Record<string, Leg> = {
  state: (client, _query, now) => readClient(client, now),
  roster: (client, _query, now) => readClientWithRoster(client, now),
}
