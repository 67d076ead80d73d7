import type { AccountIdentity } from '../../shared/observation.ts'
import type { SnapshotAccount } from '../../shared/snapshot/snapshot.ts'
import type { Sender, Shell } from '../../shell/platform.ts'
import { engineCommand } from '../engine/command.ts'
import type { ClientTab, ClientTabs } from './client-tabs.ts'
import type { ObservationStore, ObservedClient } from './observation.ts'

interface TerminationServices {
  store: ObservationStore
  tabs: ClientTabs
  exe: string
  /** Off in demo mode and in a smoke run. */
  available: boolean
  /** The identity gate. */
  authorize: (
    request: unknown,
    options: { clients: ReadonlyMap<number, ObservedClient>; freshMs: number },
  ) => AccountIdentity
  showWarning: Shell['showWarning']
}

interface Target {
  tab: ClientTab
  client: ObservedClient
  startedUtc: string
  account: SnapshotAccount
}

const FRESH_MS = 5000
const TIMEOUT_MS = 10_000
const KILL = 'Kill Raid client'
const BUTTONS = ['Cancel', KILL]

/** Ends a game client at the operator's word, and only the very process that the operator was asked about. */
export class ClientTermination {
  readonly #services: TerminationServices
  readonly #pending = new Set<number>()

  constructor(services: TerminationServices) {
    this.#services = services
  }

  async terminate(sender: Sender, request: unknown): Promise<void> {
    if (!this.#services.available) {
      throw new Error('Raid client termination is unavailable in demo or smoke mode.')
    }
    const { pid, sessionId } = this.#authorize(request)
    const target = this.#target(pid)
    if (!target) throw new Error('Wait for a fresh Raid client connection.')
    if (this.#pending.has(pid)) return
    this.#pending.add(pid)
    try {
      if (!(await this.#confirm(sender, target))) return
      this.#authorize(request)
      if (!isSame(target, this.#target(pid))) {
        throw new Error('The Raid client changed while confirming. Open its account details again.')
      }
      await this.#kill(target)
      this.#remove(target, sessionId)
    } finally {
      this.#pending.delete(pid)
    }
  }

  #authorize(request: unknown): AccountIdentity {
    const { authorize, store } = this.#services
    return authorize(request, { clients: store.clients, freshMs: FRESH_MS })
  }

  /** The client as it is now, when its observer is connected. */
  #target(pid: number): Target | null {
    const { tabs, store } = this.#services
    const tab = tabs.get(pid)
    const client = store.clients.get(pid)
    if (tab?.phase !== 'attached' || !tab.port || tab.port !== client?.port || !client.result?.ok) return null
    const { StartedUtc: startedUtc, Account: account } = client.result.snapshot.state
    return startedUtc && account ? { tab, client, startedUtc, account } : null
  }

  async #confirm({ window }: Sender, { account }: Target): Promise<boolean> {
    if (window.destroyed) throw new Error('The account window is unavailable.')
    const choice = await this.#services.showWarning(window, {
      title: 'Corvane',
      message: `Kill the Raid client for ${account.DisplayName || 'Raid account'}?`,
      detail: `Account ID ${account.AccountId}. Any battles in this client will be interrupted.`,
      buttons: BUTTONS,
      default: 0,
      cancel: 0,
    })
    return BUTTONS[choice] === KILL
  }

  async #kill({ tab, startedUtc }: Target): Promise<void> {
    const args = ['--terminate-raid', String(tab.pid), startedUtc]
    const result = await engineCommand(this.#services.exe, args, { timeoutMs: TIMEOUT_MS })
    if (!result.ok) throw new Error(result.stderr.trim() || 'Could not verify that the Raid client exited.')
  }

  /** The window stops showing the client at once. */
  #remove({ tab, client }: Target, sessionId: string): void {
    const { tabs, store } = this.#services
    const { pid } = tab
    if (tabs.get(pid) !== tab || store.clients.get(pid) !== client || client.sessionId !== sessionId) return
    tabs.removeTab(pid)
    store.sync(tabs.list())
  }
}

function isSame(one: Target, other: Target | null): boolean {
  return other?.tab === one.tab && other.client === one.client && other.startedUtc === one.startedUtc
}
