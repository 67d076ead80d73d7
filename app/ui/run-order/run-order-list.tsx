import './run-order-list.css'
import { memo, useCallback, useId, useState } from 'react'
import type { ActionRun } from '../../shared/action-runs.ts'
import type { RunOrderArea } from '../../shared/run-order.ts'
import { okSnapshot } from '../../shared/snapshot/reading.ts'
import { useCommand } from '../feeds/command.ts'
import { useLast, useLatest, useSteady } from '../feeds/keyed.ts'
import { usePolicyGate } from '../feeds/policy-gate.ts'
import { useRoutineStatus } from '../feeds/routine-status.ts'
import { tenSeconds, useNowWhen } from '../feeds/window-clock.ts'
import { Icon } from '../look/icon.tsx'
import type { AreaPanelProps } from '../navigation/panel-props.ts'
import { Button } from '../pieces/button.tsx'
import { AlertBanner } from '../pieces/message.tsx'
import { sameOrder } from '../pieces/reorder/order.ts'
import { REORDER_INSTRUCTIONS } from '../pieces/reorder/reorderable-list.tsx'
import type { ReorderOutcome } from '../pieces/reorder/use-reorderable-list.ts'
import { AreaList } from './area-list.tsx'
import type { RowAccount } from './area-switch.ts'
import { boardRow } from './board-rows.ts'
import { type FactionWarsAnswer, FactionWarsOrderDialog } from './faction-wars-order.tsx'
import { isPlanned, losesBonusKeys, orderAfterMove, withFactionWarsBelow } from './plan-order.ts'
import { type SavedPlan, useSavedPlan } from './saved-plan.ts'

const NO_RUNS: ActionRun[] = []

interface RunOrderListProps extends AreaPanelProps {
  /** The area whose editor is open */
  editedArea: RunOrderArea | null
  visible: boolean
}

type Outcome = ReorderOutcome<RunOrderArea>

interface FactionWarsQuestion {
  order: RunOrderArea[]
  settle: (outcome: Outcome | Promise<Outcome>) => void
}

/**
 * The account’s areas in the order in which the routine takes them. Each says how it stands, can be switched off, and
 * opens its editor.
 */
export function RunOrderList({ client, journal, editedArea, visible, go }: RunOrderListProps) {
  const gateReasons = useSteady(usePolicyGate(client))
  const routine = useRoutineStatus(client.identity)
  const account = useSteady({ identity: client.identity, gateReasons, routine })
  const runs = journal.byAccount[client.identity?.accountId ?? 0] ?? NO_RUNS
  return <Board client={client} account={account} runs={runs} editedArea={editedArea} visible={visible} go={go} />
}

interface BoardProps extends Omit<RunOrderListProps, 'demo' | 'journal'> {
  account: RowAccount
  runs: ActionRun[]
}

/** Drawn again only for what concerns it, and not at all while it is hidden. */
const Board = memo(
  function Board({ client, account, runs, editedArea, visible, go }: BoardProps) {
    const plan = useSavedPlan(client)
    const now = useNowWhen(visible ? tenSeconds : never)
    const snapshot = useLast(okSnapshot(client.result))
    const { gateReasons, routine } = account
    const isOpen = gateReasons.length === 0
    const status = isOpen && routine.error === null ? routine.status : null
    const facts = { client, snapshot, runs, routine: status, isOpen, now }
    const rows = useSteady(Object.fromEntries(plan.order.map(area => [area, boardRow(area, facts)])))
    const instructionsId = useId()
    const [question, ask] = useState<FactionWarsQuestion | null>(null)

    const latest = useLatest(plan)
    const onPlanSwitch = useCallback(
      (area: RunOrderArea, on: boolean) => void latest.current.saveSwitch(area, on),
      [latest],
    )

    function commit(list: RunOrderArea[], moved: RunOrderArea): Promise<Outcome> {
      const order = orderAfterMove(plan.order, list, moved)
      if (moved !== 'Faction Wars' || !losesBonusKeys(order)) return plan.saveOrder(order)
      return new Promise(settle => ask({ order, settle }))
    }

    function answer(given: FactionWarsAnswer) {
      if (!question) return
      ask(null)
      if (given === 'cancelled') return question.settle(null)
      const order = given === 'below' ? withFactionWarsBelow(question.order) : question.order
      const saved = plan.saveOrder(order).then(isSaved => isSaved && order.filter(area => !isPlanned(area)))
      question.settle(saved)
    }

    const list = {
      rows,
      plan,
      writable: plan.isLoaded && !plan.busy && !question,
      onCommit: commit,
      onPlanSwitch,
      account,
      runs,
      editedArea,
      visible,
      instructionsId,
      go,
    }
    const main = plan.order.filter(area => !isPlanned(area))
    const planned = plan.order.filter(isPlanned)
    return (
      <div className="run-order">
        {plan.fault && <PlanFault plan={plan} />}
        <p id={instructionsId} className="spoken">
          {REORDER_INSTRUCTIONS}
        </p>
        <AreaList {...list} label="Activity priority" order={main} first={0} />
        <details className="planned-areas" open>
          <summary>
            <Icon name="right" className="fold-icon" />
            Planned areas {planned.length}
          </summary>
          <AreaList {...list} label="Planned activity priority" order={planned} first={main.length} />
        </details>
        {question && <FactionWarsOrderDialog onAnswer={answer} />}
      </div>
    )
  },
  (before, now) => !(before.visible || now.visible) || sameOrder(Object.values(before), Object.values(now)),
)

function PlanFault({ plan: { fault, isLoaded, startAgain } }: { plan: SavedPlan }) {
  const { busy, refusal, send } = useCommand()
  const action = !isLoaded && (
    <Button busy={busy} onClick={() => send(startAgain)}>
      Start again with the default order
    </Button>
  )
  return (
    <AlertBanner tone="error" action={action}>
      {fault} {refusal}
    </AlertBanner>
  )
}

function never(): number {
  return 0
}
