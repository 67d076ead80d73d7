import type { PlainHandlers } from '../../shared/requests.ts'
import type { ActionManager } from './actions.ts'

/** The window's requests about commands, and about the accounts that may have them. */
export function actionRequests(manager: ActionManager) {
  return {
    getBotStatus: () => manager.botStatus(),
    setBotRunning: active => manager.setRunning(active),
    getAccountBotStatus: identity => manager.accountStatus(identity),
    setAccountBotRunning: (identity, active) => manager.setAccountRunning(identity, active),
    startAction: request => manager.queueStart(request),
    getActions: () => manager.list(),
    getActionsSnapshot: since => manager.journal.snapshot(since),
  } satisfies PlainHandlers
}
