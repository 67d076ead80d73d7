import { type ActionName, OPERATION_ACTIONS } from '../../shared/actions.ts'
import type { RoutineOperationHold, RoutineStatus, RoutineTaskRow } from '../../shared/routine.ts'
import { actionLabel } from './action-words.ts'
import { selectionRows } from './routine-words.ts'

/** Something that keeps work back, and what clears it. */
export interface AccountHold {
  /**
   * `account` stops everything, `read` and `operations` wait for the core, `target` holds one thing, `settings` keep
   * their area from taking part.
   */
  scope: 'account' | 'read' | 'operations' | 'target' | 'settings'
  /** Whose target is held */
  action?: string
  label: string
  detail: string
  clearsWhen: string
  /** The game itself still works on it. */
  pendingGame?: boolean
}

export const HOLD_REASON_TEXTS: Record<string, string> = {
  ARENA_OPPONENT_RESULT_UNCONFIRMED: 'Raid has yet to confirm this opponent’s result.',
  TOKEN_DEBIT_NOT_EXPECTED:
    'The run started without a token debit to compare. The current balance cannot verify the result.',
  TOKEN_BALANCE_UNREAD: 'The token balance is unreadable.',
  DOOM_EFFECT_CONTRADICTORY: 'The observed Doom Tower progress or key balance does not match the recorded attempt.',
  QUEST_POINTS_UNCHANGED: 'The quest still shows its pre-attempt progress.',
  MATCHING_GAME_RUN: 'Raid is still tracking the matching battle.',
  SNAPSHOT_PREDATES_SUBMISSION: 'The latest read predates the submission.',
  LEGACY_OR_MISSING_BASELINE: 'The saved run has no pre-action evidence to compare.',
}

export function accountHolds(status: RoutineStatus | null): AccountHold[] {
  if (!status) return []
  const holds = [
    ...status.operationHolds.map(operationHold),
    ...selectionRows(status).flatMap(row => operatorHold(row) ?? []),
    ...unreadableAreas(status).map(settingsHold),
  ]
  // Several targets of one action can be held for the same reason.
  return [...new Map(holds.map(hold => [hold.label + hold.detail, hold])).values()]
}

/** Its remedy first. */
export function holdSentence({ clearsWhen, label, detail }: AccountHold): string {
  return `${clearsWhen} ${label}. ${detail}`
}

/** Whether only the operator can release it: what goes on by itself calls nobody. */
export function callsOperator({ scope, pendingGame }: AccountHold): boolean {
  return ['target', 'operations', 'settings'].includes(scope) && !pendingGame
}

/** What keeps one of the actions back until the operator releases it. Unreadable records hold all that need them. */
export function holdOn(status: RoutineStatus | null, actions: readonly ActionName[]): AccountHold | null {
  const isOurs = ({ scope, action }: AccountHold) =>
    actions.some(own => (scope === 'operations' ? OPERATION_ACTIONS.has(own) : own === action))
  return accountHolds(status).find(hold => callsOperator(hold) && isOurs(hold)) ?? null
}

type WideHold = Exclude<RoutineOperationHold['kind'], 'target'>

/** What holds more than one target. Without a detail, the core's own reason says it. */
const WIDE_HOLDS: Record<WideHold, Omit<AccountHold, 'detail'> & { detail?: string }> = {
  'post-stop-read': {
    scope: 'read',
    label: 'Post-stop observation',
    clearsWhen: 'Clears when a fresh game read arrives after Stop. Any interrupted target is checked again then.',
  },
  dialog: {
    scope: 'account',
    label: 'Unexpected game dialog',
    clearsWhen: 'Close the dialog in Raid. The next readable view clears the block.',
  },
  build: {
    scope: 'account',
    label: 'Raid was updated',
    detail: 'Corvane is not ready for this version of Raid, and starts nothing in it.',
    clearsWhen: 'Clears with an update of Corvane.',
  },
  journal: {
    scope: 'account',
    label: 'Record of its runs damaged',
    clearsWhen: 'Repair or remove the damaged file. Until then this account gets no command.',
  },
  unsent: {
    scope: 'account',
    label: 'Commands can’t be sent',
    clearsWhen: 'Look at the disk and at Corvane’s program folder. Clears once commands can be sent again.',
  },
  store: {
    scope: 'operations',
    label: 'Account operations',
    clearsWhen: 'Clears when the saved operation records are readable again.',
  },
}

function operationHold({ kind, action, pendingGame, reason }: RoutineOperationHold): AccountHold {
  if (kind !== 'target') return { detail: reason.replace(/^[A-Z_]+: /, ''), ...WIDE_HOLDS[kind] }
  const held = { scope: 'target', action, pendingGame, detail: reasonText(reason) } as const
  return pendingGame
    ? {
        ...held,
        label: actionLabel(action),
        clearsWhen: 'Raid still owns this battle. Its result can settle the operation.',
      }
    : { ...held, label: `${actionLabel(action)}: result unknown`, clearsWhen: 'Stop and Start releases it.' }
}

/** A code without words of its own says no more than that nothing is proven. */
function reasonText(reason: string): string {
  return HOLD_REASON_TEXTS[reason] ?? (/^[A-Z_]+$/.test(reason) ? 'Raid does not show what came of the run.' : reason)
}

/** Nobody looks at the Run order of every account to find an area that has dropped out. */
function unreadableAreas({ advancedQuestAreas: areas, policy }: RoutineStatus): string[] {
  const switches = Object.entries(areas ? { 'Daily quests': policy && true, ...areas } : {})
  return switches.filter(([, on]) => on === null).map(([area]) => area)
}

function settingsHold(area: string): AccountHold {
  return {
    scope: 'settings',
    label: `${area.replace(/ \(.*/, '')}: settings unreadable`,
    detail: 'It takes no part until they can be read.',
    clearsWhen: 'Its editor says what to do about their file.',
  }
}

type OperatorWait = Pick<RoutineTaskRow, 'action' | 'cause' | 'waitingForOperator'>

/** What keeps a task back for the operator. What was never set up is no hold: it was not meant to run yet. */
export function operatorHold({ action, cause, waitingForOperator: task }: OperatorWait): AccountHold | null {
  switch (task) {
    case 'damage':
      return {
        scope: 'target',
        action,
        label: 'Demon Lord',
        detail: 'The last confirmed key missed its damage target.',
        clearsWhen: 'Review the damage in Demon Lord or stop and start the bot to clear this hold.',
      }
    case 'team':
      return {
        scope: 'target',
        action,
        label: `${actionLabel(action)}: its team cannot fight`,
        detail: cause?.replace(/^[A-Z_]+: /, '') ?? '',
        clearsWhen: 'Choose its team again.',
      }
    case 'record':
      return {
        scope: 'target',
        action,
        label: `${actionLabel(action)}: record unreadable`,
        detail: cause ?? '',
        clearsWhen: 'Repair or remove the damaged file.',
      }
    case 'setup':
    case undefined:
      return null
  }
}
