import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { TestGameOptions } from '../../../simulator/test-game.ts'
import type { ActionRequest } from '../../shared/action-request.ts'
import type { ActionRun } from '../../shared/action-runs.ts'
import type { ActionName } from '../../shared/actions.ts'
import { accountOf } from '../../shared/snapshot/reading.ts'
import type { Shell } from '../../shell/platform.ts'
import type { ObservedClient } from '../observation/observation.ts'
import { until } from '../runs/test-runs.ts'
import { openSettingsStores } from '../settings/stores.ts'
import { observeTestGame } from '../settings/test-observed-game.ts'
import { type ActionsOptions, openActions } from './actions.ts'

export { until }

const nothing = () => null

/** A Wednesday morning, when everything in the game is open. */
const START = Date.UTC(2026, 10, 25, 9)

export const quietRoutine = { start: nothing, resume: nothing, chain: nothing, resetSession: nothing }

/** Nothing is assigned. */
export const squads = {
  getIronTwinsSquad: nothing,
  getArenaSquad: nothing,
  getBattleSquads: nothing,
  squadGearBlock: nothing,
  squadGearBlocks: () => nothing,
}

/** An action manager over a simulated game, its real processes and files. Account n plays in client 7000 + n. */
export async function startTestActions(
  game: TestGameOptions = {},
  options: Partial<ActionsOptions> = {},
  /** Lays files into the profile. */
  prepare: (profile: string) => void = nothing,
) {
  let ahead = START - Date.now()
  const clock = {
    /** By how many milliseconds the core's own clock goes wrong. */
    error: 0,
    now: () => Date.now() + ahead + clock.error,
    /** Lets time pass, for the core and for its game; less than nothing sets the clock back. */
    pass(ms: number) {
      ahead += ms
      if (ms !== 0) observed.game.change({ aheadMs: ahead })
    },
  }
  const scenario = { stepMs: 1, aheadMs: ahead, ...game.scenario }
  const observed = await observeTestGame({ champions: 10, ...game, scenario }, () => Date.now() + ahead)
  const { store, exe, client } = observed
  const profile = mkdtempSync(join(tmpdir(), 'corva-actions-'))
  prepare(profile)
  const settings = openSettingsStores(name => join(profile, name))
  const cores: ReturnType<typeof openActions>[] = []
  const openCore = (others: Partial<ActionsOptions> = {}) => {
    const core = openActions({
      shell: {} as Shell,
      demo: false,
      profile,
      durablePath: name => join(profile, name),
      exe,
      store,
      settings,
      squads,
      liveArena: null,
      requestHoldRead: nothing,
      now: clock.now,
      ...options,
      ...others,
    })
    cores.push(core)
    return core
  }
  const { manager, stop: quit } = openCore()
  const follow = ({ pid, sessionId, result }: ObservedClient) => {
    if (result?.ok) manager.bot.retireClient(pid, { sessionId, accountId: accountOf(result)?.AccountId ?? null })
  }
  await observed.observe()
  for (const one of store.clients.values()) follow(one)

  /** The account that the client shows. */
  const identity = (pid = 7001) => {
    const { sessionId, result } = client(pid)
    return { pid, sessionId, accountId: accountOf(result)?.AccountId as number }
  }
  const rowsOnDisk = (accountId = 70_001): ActionRun[] =>
    JSON.parse(readFileSync(join(profile, 'desktop-actions', `${accountId}.json`), 'utf8'))
  const request = (action: ActionName, members: Partial<ActionRequest> = {}, pid = 7001) => ({
    ...identity(pid),
    action,
    ...members,
  })
  return {
    ...observed,
    clock,
    profile,
    settings,
    manager,
    /** Another core over the same files. */
    open: (others?: Partial<ActionsOptions>) => openCore(others).manager,
    /** What the end of the core does. */
    quit,
    /** Reads every client anew, so much later, and hands the reads on as the core does. */
    async observe(afterMs = 0) {
      clock.pass(afterMs)
      const clients = [...store.clients.values()]
      const reads = clients.map(one => manager.reads.pending(one))
      await observed.observe()
      for (const [index, one] of clients.entries()) {
        await nextTurn()
        follow(one)
        manager.observeClient(one)
        manager.reads.finish(one, reads[index] ?? null)
      }
    },
    identity,
    request,
    rowsOnDisk,
    startAccount: (pid = 7001) => manager.bot.setAccountRunning(identity(pid), true),
    stopAccount: (pid = 7001) => manager.bot.setAccountRunning(identity(pid), false),
    /** Starts an action, and waits until the engine has it. */
    async begin(action: ActionName, members: Partial<ActionRequest> = {}, pid = 7001): Promise<ActionRun> {
      const { length } = observed.game.requests()
      const { id } = manager.start(request(action, members, pid))
      await until(() => observed.game.requests().length > length)
      return manager.journal.runs.find(one => one.id === id) as ActionRun
    },
    /** Runs an action until its end is on the disk. */
    async run(action: ActionName, members: Partial<ActionRequest> = {}, pid = 7001): Promise<ActionRun> {
      const { id } = manager.start(request(action, members, pid))
      const row = manager.journal.runs.find(one => one.id === id) as ActionRun
      await until(() => row.status !== 'running')
      await Promise.all([manager.journal.store(row), manager.operations.store.stored(row.accountId)])
      return row
    },
    async stop() {
      // What one of them wrote later would bring the profile back.
      for (const core of cores) core.stop()
      await until(() => cores.every(({ manager }) => manager.bot.status().state === 'stopped'))
      await observed.stop()
      settings.dailyPolicy.close()
      // The last rows may still be on their way to the disk.
      rmSync(profile, { recursive: true, maxRetries: 10 })
    },
  }
}
