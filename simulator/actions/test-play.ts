import assert from 'node:assert/strict'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { validateSnapshot } from '../../app/core/observation/snapshot-validation.ts'
import { type ActionName, actionRow } from '../../app/shared/actions.ts'
import { faultText } from '../../app/shared/shape.ts'
import type { SnapshotAccount, SnapshotEnvelope } from '../../app/shared/snapshot/snapshot.ts'
import { narrateLine } from '../../app/ui/words/line-narrators.ts'
import { isTechnical } from '../../app/ui/words/run-narration.ts'
import type { Account } from '../game/account.ts'
import { Game } from '../game/game.ts'
import type { Scenario } from '../scenario.ts'
import { readClient } from '../snapshot.ts'
import type { EngineRequest } from './engine-request.ts'
import { perform } from './perform.ts'

const PID = 7
export const ACCOUNT = 42

/** What is left are codes with their messages, which stand as they are. */
function isTold(line: string): boolean {
  return isTechnical(line) || narrateLine(line) !== null || /^[A-Z_]+: /.test(line)
}

/** One account in a game whose time only the test moves on, played by actions in this process. */
export function playGame(now: number, stock: Record<number, number> = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'corvane-play-'))
  after(() => rmSync(folder, { recursive: true }))
  const scenario: Scenario = {
    clients: { [PID]: { account: ACCOUNT } },
    accounts: { [ACCOUNT]: { name: 'Player', level: 60, champions: 80, stock } },
    stepMs: 0,
  }
  const world = { now, folder, scenario }
  const game = new Game(
    () => world.scenario,
    () => world.now,
  )
  const client = () => game.client(PID) ?? assert.fail('The client is gone.')
  const account = () => client().account as Account
  const readEnvelope = (): SnapshotEnvelope => {
    const snapshot = JSON.parse(JSON.stringify(readClient(client(), world.now)))
    assert.equal(validateSnapshot(snapshot, PID), null)
    return snapshot
  }
  const read = () => readEnvelope().state.Account as SnapshotAccount

  async function act(action: ActionName, facts: Partial<EngineRequest> = {}) {
    const lines: string[] = []
    const gone = new AbortController()
    const variables = new Proxy({}, { get: (_, name) => join(folder, String(name)) })
    const report = await perform({
      game,
      client: client(),
      account: account(),
      request: { version: 1, pid: PID, accountId: ACCOUNT, action, ...facts, startedUtc: client().startedUtc },
      engine: {
        start: { program: 'engine', args: [], variables },
        gone: gone.signal,
        print: line => void lines.push(line),
        die: () => gone.abort(),
      },
    })
    read()
    for (const line of lines) assert.ok(isTold(line), `The window has no words for "${line}".`)
    const frame = report.outcome && JSON.parse(report.outcome.slice(report.outcome.indexOf('|') + 1))
    if (frame?.result)
      assert.equal(faultText(actionRow(frame.action).result ?? assert.fail(), frame.result, action), null)
    return { exit: report.exit, lines, closing: report.outcome, result: frame?.result, error: frame?.error }
  }

  /** Takes all faults back, and waits until what they were holding back shows. */
  async function endFaults(): Promise<void> {
    world.scenario = { ...world.scenario, faults: {} }
    await wait(20)
  }

  return { world, game, client, account, read, readEnvelope, act, endFaults }
}
