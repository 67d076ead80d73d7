import type { ActionRun } from '../../app/shared/action-runs.ts'
import type { AccountIdentity, ObservationWorkspace, ObservedClientView } from '../../app/shared/observation.ts'
import type { BotStatus } from '../../app/shared/requests.ts'
import type { RoutineStatus } from '../../app/shared/routine.ts'
import { PlayedCore, sampleClients } from './window-page.ts'

/** A core whose accounts are in the middle of their day. Tests change what it tells. */
export class PlayedDay extends PlayedCore {
  readonly botStates: Record<number, BotStatus['state']> = {}
  readonly routines: Record<number, Partial<RoutineStatus>> = {}
  runs: ActionRun[] = []
  #version = 0

  constructor(clients: ObservedClientView[] = sampleClients()) {
    super(clients)
    Object.assign(this.answers, {
      getObservationSnapshot: () => ({ version: ++this.#version, changed: true, workspace: this.#sampledNow() }),
      getAccountBotStatus: ({ accountId }: AccountIdentity) => ({ state: this.botStates[accountId] ?? 'stopped' }),
      getDailyRoutine: (identity: AccountIdentity) => this.routineOf(identity),
      getActionsSnapshot: () => ({ version: this.runs.length, changed: true, runs: this.runs }),
    })
  }

  /** Its games are read all the time. */
  #sampledNow(): ObservationWorkspace {
    const sampledAt = new Date().toISOString()
    return { ...this.workspace, clients: this.workspace.clients.map(client => ({ ...client, sampledAt })) }
  }

  routineOf(identity: AccountIdentity): RoutineStatus {
    return { ...routineStatus(identity), ...this.routines[identity.accountId] }
  }
}

/** Nothing to do, and nothing in the way */
function routineStatus(identity: AccountIdentity): RoutineStatus {
  return {
    ...identity,
    demo: false,
    ready: true,
    busyRunning: false,
    queued: 0,
    resumeRequired: false,
    chain: { nextScanAt: null, lastDispatch: null },
    reasons: [],
    notices: [],
    operationHolds: [],
    control: { mode: 'active', since: null, waiting: false },
    policy: null,
    selection: null,
    advancedQuestAreas: null,
    activities: {},
    backgroundAction: null,
    run: null,
  }
}

/** A run of the first sample account, a minute old and done. */
export function sampleRun(id: string, parts: Partial<ActionRun> = {}): ActionRun {
  return {
    id,
    pid: 101,
    sessionId: 'session-101',
    accountId: 10100,
    action: 'gem-mine',
    status: 'succeeded',
    startedAt: new Date(Date.now() - 90_000).toISOString(),
    finishedAt: new Date(Date.now() - 60_000).toISOString(),
    output: '',
    exitCode: 0,
    ...parts,
  }
}
