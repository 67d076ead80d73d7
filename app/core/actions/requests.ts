import type { PlainHandlers } from '../../shared/requests.ts'
import type { Sender, Shell } from '../../shell/platform.ts'
import { checkPid } from '../observation/requests.ts'
import { exportActionLog } from './action-log-export.ts'
import type { ActionManager } from './actions.ts'
import type { ClientAutoStart } from './client-auto-start.ts'

export interface ActionRequestServices {
  manager: ActionManager
  autoStart: ClientAutoStart
  shell: Pick<Shell, 'version' | 'folders' | 'chooseSavePath'>
}

/** The window's requests about commands, and about the accounts that may have them. */
export function actionRequests({ manager, autoStart, shell }: ActionRequestServices) {
  const plain = {
    getBotStatus: () => manager.botStatus(),
    setBotRunning(active) {
      const status = manager.setRunning(active)
      autoStart.cancel()
      return status
    },
    getAccountBotStatus: identity => manager.accountStatus(identity),
    setAccountBotRunning(identity, active) {
      const status = manager.setAccountRunning(identity, active)
      autoStart.cancel(identity)
      return status
    },
    getClientAutoStartDelay: () => autoStart.delayMinutes,
    saveClientAutoStartDelay: minutes => autoStart.save(minutes),
    startAction: request => manager.queueStart(request),
    getActions: () => manager.list(),
    getActionsSnapshot: since => manager.journal.snapshot(since),
  } satisfies PlainHandlers
  return {
    ...plain,
    exportActionLog: (sender: Sender, pid: number, sessionId: string, accountId: number | null) =>
      exportActionLog({
        client: manager.store.clients.get(checkPid(pid)),
        sessionId,
        accountId,
        runs: manager.list(),
        version: shell.version,
        mode: manager.options.demo ? 'demo' : 'live',
        downloads: shell.folders.downloads,
        chooseSavePath: dialog => shell.chooseSavePath(dialog, sender.window),
      }),
  }
}
