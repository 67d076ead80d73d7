import type { ActionName } from '../../shared/actions.ts'
import type { QuestRow, SnapshotAccount, SnapshotEnvelope, SnapshotState } from '../../shared/snapshot/snapshot.ts'
import { demoSnapshot } from '../observation/demo-fixtures.ts'
import type { OperationRecord } from '../runs/operation-record.ts'

const PID = 101
export const ACCOUNT = 10_100
export const SESSION = 'activation'
export const NOON = '2026-03-04T12:00:00.000Z'
const GAME_STARTED = '2026-03-04T06:00:00'

/** An instant of the test's day, such as "11:50". */
export function at(time: string): string {
  return `2026-03-04T${time.padEnd(8, ':00')}.000Z`
}

/** What was reserved at 11:50, for a game that the samples still show. */
export function operationOf(action: ActionName, parts: Partial<OperationRecord> = {}): OperationRecord {
  return {
    operationId: `${action}-1`,
    accountId: ACCOUNT,
    action,
    target: { key: action },
    processStartedUtc: `${GAME_STARTED}.000Z`,
    botSession: SESSION,
    pid: PID,
    periodId: '2026-03-04',
    before: { reserved: 1 },
    expected: {},
    status: 'submitted',
    submittedAt: at('11:50'),
    finishedAt: null,
    verdict: null,
    evidence: null,
    runId: null,
    createdAt: at('11:50'),
    updatedAt: at('11:50'),
    ...parts,
  }
}

export interface Shown extends Partial<Omit<SnapshotState, 'Account' | 'Quests'>> {
  account?: Partial<SnapshotAccount>
  /** Amounts by the type of the resource. */
  balances?: Record<number, number>
  quests?: QuestRow[]
  captured?: string
  pid?: number
}

/** What the game shows at noon. */
export function sampleOf({ account, balances = {}, quests, captured = NOON, pid = PID, ...state }: Shown = {}) {
  const { snapshot } = demoSnapshot(PID, 0, Date.parse(NOON))
  const amounts = Object.entries(balances).map(([type, Amount]) => ({
    ResourceTypeId: Number(type),
    Name: null,
    Amount,
  }))
  const shown = { ...(snapshot.state.Account as SnapshotAccount), ResourceBalances: amounts, ...account }
  const Quests = quests ? { TotalCount: quests.length, Quests: quests } : snapshot.state.Quests
  return {
    ...snapshot,
    pid,
    captured_utc: captured,
    state: { ...snapshot.state, StartedUtc: `${GAME_STARTED}.0000000Z`, Quests, ...state, Account: shown },
  } satisfies SnapshotEnvelope
}
