import type { AccountIdentity } from '../../shared/observation.ts'
import type { RoutineStatus } from '../../shared/routine.ts'
import type { RunOrderArea } from '../../shared/run-order.ts'
import { type AccountPolicyState, useAccountPolicy } from '../feeds/account-policy.ts'
import type { Reading } from '../feeds/account-polls.ts'
import { refreshRoutineStatus } from '../feeds/routine-status.ts'
import { useTimed } from '../feeds/window-clock.ts'
import { withWallTimes } from '../words/figures.ts'
import { type AnyAreaRow, type AreaRecord, areaRows } from './area-rows.ts'

/** What all rows of the board know of their account */
export interface RowAccount {
  identity: AccountIdentity | null
  /** Why its settings can neither be read nor saved now */
  gateReasons: string[]
  routine: Reading<RoutineStatus>
}

/** The switches that the Run order itself holds */
export interface PlanSwitches {
  /** That of the area; null before the plan was read */
  on: boolean | null
  disabled: boolean
  set: (area: RunOrderArea, on: boolean) => void
}

export interface AreaSwitch {
  /** The last known value: it stays while nothing can be read. Null was never read. */
  on: boolean | null
  /** Null also while nothing can be read */
  current: boolean | null
  disabled: boolean
  busy: boolean
  title: string
  rules: string
  readiness: string
  set: (on: boolean) => void
  /** Why the switch was not read or not saved */
  fault: string | null
  /** Reads again what could not be read. */
  reload: { label: string; disabled: boolean; press: () => void } | null
}

/** The switch of an area, and the sentences that explain it. */
export function useAreaSwitch(
  area: RunOrderArea,
  { identity, gateReasons, routine }: RowAccount,
  cause: string | null,
  plan: PlanSwitches,
): AreaSwitch {
  const row = areaRows[area]
  const isOpen = gateReasons.length === 0
  const own = useAreaRecord(row.record, identity, isOpen)
  const beside = useAreaRecord(row.rulesRecord, identity, isOpen)
  const rulesFrom = row.rulesRecord ? beside : own
  const rules = useTimed(now => row.rules(rulesFrom.value, rulesFrom.error, now))
  const on = !row.record ? plan.on : own.value === null ? null : row.record.isOn(own.value)
  const current = isOpen ? on : null
  const told = row.readiness({ routine, gateReasons, on: current, error: own.error, cause, rules })
  const readiness = useTimed(now => withWallTimes(told, now))
  const reasons = identity ? [...gateReasons, ...recordReasons(row, own)] : gateReasons
  return {
    on,
    current,
    rules,
    readiness,
    busy: own.busy,
    disabled: row.record ? reasons.length > 0 || on === null : plan.disabled,
    title: row.record
      ? switchTitle(row, own, reasons, readiness)
      : `${area}: ${on === null ? 'not read' : on ? 'on' : 'off'}`,
    set: row.record ? on => void own.update(on) : on => plan.set(area, on),
    fault: own.error,
    reload:
      row.reload && (own.error ?? beside.error) !== null
        ? {
            label: row.reload,
            disabled: !isOpen || own.busy,
            press() {
              own.reload()
              beside.reload()
              if (identity) refreshRoutineStatus(identity)
            },
          }
        : null,
  }
}

interface SavedRecord extends AreaRecord<unknown> {
  save?: (identity: AccountIdentity, on: boolean) => Promise<unknown>
}

function useAreaRecord(record: SavedRecord | undefined, identity: AccountIdentity | null, open: boolean) {
  return useAccountPolicy<unknown, boolean>({
    accountId: record && identity?.accountId,
    identity: identity ? `${identity.pid}:${identity.sessionId}` : '',
    open,
    policy: record?.policy ?? 'run-order',
    load: async () => (record && identity ? record.load(identity) : null),
    save: async (_, on) => (identity ? record?.save?.(identity, on) : undefined),
  })
}

/** Why the switch itself cannot be pressed */
function recordReasons(
  { record, title }: AnyAreaRow,
  { value, error }: AccountPolicyState<unknown, boolean>,
): string[] {
  if (error !== null && value === null) return ['saved value unavailable']
  if (value === null) return typeof title === 'object' && title.loading ? [] : ['waiting for the saved value']
  return record?.fault?.(value) ?? []
}

function switchTitle(
  { title = {} }: AnyAreaRow,
  { value, error, busy }: AccountPolicyState<unknown, boolean>,
  reasons: string[],
  readiness: string,
): string {
  if (title === 'readiness') return error ?? readiness
  if (title.always) return title.always
  if (error !== null) return error
  if (busy) return 'Saving…'
  if (reasons.length > 0) return `Unavailable: ${reasons.join('; ')}.`
  return (value === null && title.loading) || (title.saved ?? 'Saved for this account.')
}
