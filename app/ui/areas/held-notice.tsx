import type { RunOrderArea } from '../../shared/run-order.ts'
import { usePolicyGate } from '../feeds/policy-gate.ts'
import { useRoutineStatus } from '../feeds/routine-status.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import { AlertBanner } from '../pieces/message.tsx'
import { areaActivityState } from '../run-order/area-activity.ts'
import { holdSentence } from '../words/account-holds.ts'

/** Why nothing more is done in the area, as its row on the board says it. */
export function HeldNotice({ area, client }: { area: RunOrderArea; client: Client }) {
  const isOpen = usePolicyGate(client).length === 0
  const { status, error } = useRoutineStatus(client.identity)
  const routine = isOpen && error === null ? status : null
  const { hold } = areaActivityState({ area, running: [], account: null, routine })
  return hold && <AlertBanner tone="error">{holdSentence(hold)}</AlertBanner>
}
