import type { ActionRun } from '../../shared/action-runs.ts'
import type { PlainHandlers } from '../../shared/requests.ts'
import type { Sender, Shell } from '../../shell/platform.ts'
import type { ObservationStore } from '../observation/observation.ts'
import { checkPid } from '../observation/requests.ts'
import type { ActionJournal } from '../runs/action-journal.ts'
import { exportActionLog } from './action-log-export.ts'
import type { BotControl } from './bot-control.ts'
import type { ClientAutoStart } from './client-auto-start.ts'
import type { QueuedStart } from './start-queue.ts'

export interface ActionRequestServices {
  manager: {
    store: ObservationStore
    journal: ActionJournal
    bot: BotControl
    queueStart(request: unknown): ActionRun | QueuedStart
  }
  autoStart: ClientAutoStart
  demo: boolean
  shell: Pick<Shell, 'version' | 'folders' | 'chooseSavePath'>
}

/** The window's requests about commands, and about the accounts that may have them. */
export function actionRequests({ manager, autoStart, shell, demo }: ActionRequestServices) {
  const plain = {
    getBotStatus: () => manager.bot.status(),
    setBotRunning(active) {
      const status = manager.bot.setRunning(active)
      autoStart.cancel()
      return status
    },
    getAccountBotStatus: identity => manager.bot.accountStatus(identity),
    setAccountBotRunning(identity, active) {
      const status = manager.bot.setAccountRunning(identity, active)
      autoStart.cancel(identity)
      return status
    },
    getClientAutoStartDelay: () => autoStart.delayMinutes,
    saveClientAutoStartDelay: minutes => autoStart.save(minutes),
    startAction: request => manager.queueStart(request),
    getActions: () => manager.journal.list(),
    getActionsSnapshot: since => manager.journal.snapshot(since),
  } satisfies PlainHandlers
  return {
    ...plain,
    exportActionLog: (sender: Sender, pid: number, sessionId: string, accountId: number | null) =>
      exportActionLog({
        client: manager.store.clients.get(checkPid(pid)),
        sessionId,
        accountId,
        runs: manager.journal.list(),
        version: shell.version,
        mode: demo ? 'demo' : 'live',
        downloads: shell.folders.downloads,
        chooseSavePath: dialog => shell.chooseSavePath(dialog, sender.window),
      }),
  }
}
