import type { RunOrderArea, RunOrderPlan } from '../../shared/run-order.ts'
import { useAccountPolicy } from '../feeds/account-policy.ts'
import { normalizeRunOrder } from '../feeds/run-order-plan.ts'
import type { Client } from '../feeds/workspace-mirror.ts'

const { getRunOrder, saveRunOrder } = window.api

export interface SavedPlan {
  order: RunOrderArea[]
  isLoaded: boolean
  /** A save is under way. */
  busy: boolean
  fault: string | null
  /** Null before the plan was read */
  isOn: (area: RunOrderArea) => boolean | null
  /** Both answer whether it was saved. */
  saveOrder: (order: RunOrderArea[]) => Promise<boolean>
  saveSwitch: (area: RunOrderArea, on: boolean) => Promise<boolean>
  /** Puts the default plan in the place of one that cannot be read. */
  startAgain: () => Promise<void>
}

/** An account’s priorities as they are saved. Until they are read, the default ones stand there and cannot be changed. */
export function useSavedPlan({ identity, sessionId }: Client): SavedPlan {
  const { value, error, busy, update, change, reload } = useAccountPolicy<RunOrderPlan, RunOrderPlan>({
    accountId: identity?.accountId,
    identity: sessionId,
    open: true,
    policy: 'run-order',
    load: getRunOrder,
    save: saveRunOrder,
  })
  const plan = value ?? DEFAULT_PLAN
  const fault = value ? SAVE_FAULT : LOAD_FAULT
  return {
    order: plan.order,
    isLoaded: value !== null,
    busy,
    fault: error === null ? null : fault,
    isOn: (area: RunOrderArea) => (value ? value.enabled[area as keyof RunOrderPlan['enabled']] === true : null),
    saveOrder: (order: RunOrderArea[]) => update({ ...plan, order }),
    saveSwitch: (area: RunOrderArea, on: boolean) =>
      change(({ order, enabled }) => ({ order, enabled: { ...enabled, [area]: on } })),
    async startAgain() {
      if (identity && !(await canRead(identity.accountId))) await saveRunOrder(identity.accountId, DEFAULT_PLAN)
      reload()
    },
  }
}

/** A plan that was only held for a moment, or mended since, is not to be replaced. */
function canRead(accountId: number): Promise<boolean> {
  return getRunOrder(accountId).then(
    () => true,
    () => false,
  )
}

const DEFAULT_PLAN = normalizeRunOrder(null)
const LOAD_FAULT = 'Saved Run Order could not be loaded. The scheduler is using the default priority.'
const SAVE_FAULT = 'Run Order could not be saved. Your previous settings are retained.'
