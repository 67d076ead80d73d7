import { accountOf } from '../../shared/snapshot/reading.ts'
import type { Sender, Shell } from '../../shell/platform.ts'
import { engineCommand } from '../engine/command.ts'
import type { ClientBinding, ClientBindings } from './client-binding.ts'
import type { ClientTab, ClientTabs } from './client-tabs.ts'
import type { ObservationStore } from './observation.ts'

interface TerminationServices {
  store: ObservationStore
  bindings: ClientBindings
  tabs: ClientTabs
  exe: string
  /** Off in demo mode and in a smoke run. */
  available: boolean
  showWarning: Shell['showWarning']
}

interface Target {
  tab: ClientTab
  binding: ClientBinding
  startedUtc: string
  /** As the operator knows the account. */
  name: string | null
}

const FRESH_MS = 5000
const TIMEOUT_MS = 10_000
const KILL = 'Kill Raid client'
const BUTTONS = ['Cancel', KILL]
const CHANGED = 'The Raid client changed while confirming. Open its account details again.'

/** Ends a game client at the operator's word, and only the very process that the operator was asked about. */
export class ClientTermination {
  readonly #services: TerminationServices
  readonly #pending = new Set<number>()

  constructor(services: TerminationServices) {
    this.#services = services
  }

  async terminate(sender: Sender, request: unknown): Promise<void> {
    const { available, bindings, tabs } = this.#services
    if (!available) throw new Error('Raid client termination is unavailable in demo or smoke mode.')
    const target = this.#target(bindings.admit(request, FRESH_MS))
    if (!target) throw new Error('Wait for a fresh Raid client connection.')
    const { pid } = target.tab
    if (this.#pending.has(pid)) return
    this.#pending.add(pid)
    try {
      if (!(await this.#confirm(sender, target))) return
      const isSame = tabs.get(pid) === target.tab && bindings.isCurrent(target.binding, ['client', 'startedUtc'])
      if (!isSame) throw new Error(CHANGED)
      bindings.admit(request, FRESH_MS)
      await this.#kill(target)
      this.#remove(target)
    } finally {
      this.#pending.delete(pid)
    }
  }

  /** The client as it is now, when its observer is connected. */
  #target(binding: ClientBinding): Target | null {
    const { client, port, startedUtc } = binding
    const tab = this.#services.tabs.get(client.pid)
    if (tab?.phase !== 'attached' || !port || tab.port !== port || !startedUtc) return null
    return { tab, binding, startedUtc, name: accountOf(client.result)?.DisplayName ?? null }
  }

  async #confirm({ window }: Sender, { name, binding }: Target): Promise<boolean> {
    if (window.destroyed) throw new Error('The account window is unavailable.')
    const choice = await this.#services.showWarning(window, {
      title: 'Corvane',
      message: `Kill the Raid client for ${name || 'Raid account'}?`,
      detail: `Account ID ${binding.identity.accountId}. Any battles in this client will be interrupted.`,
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
  #remove({ tab, binding: { client, identity } }: Target): void {
    const { tabs, store } = this.#services
    const { pid } = tab
    if (tabs.get(pid) !== tab || store.clients.get(pid) !== client || client.sessionId !== identity.sessionId) return
    tabs.removeTab(pid)
    store.sync(tabs.list())
  }
}
