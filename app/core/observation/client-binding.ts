import type { AccountIdentity } from '../../shared/observation.ts'
import { accountOf, okSnapshot } from '../../shared/snapshot/reading.ts'
import { authorizeDailyPolicyRequest } from './identity-gate.ts'
import type { ObservedClient } from './observation.ts'

/** A game client as the observation shows it; a new port is another observer, a new start another game process. */
interface ClientMarks {
  client: ObservedClient
  port: number | null
  startedUtc: string | null
  /** Names the build of the game. */
  digest: string | null
}

/** What a request that waits was admitted for. */
export interface ClientBinding extends ClientMarks {
  identity: AccountIdentity
}

/** A binding to an observed process of a known build of the game. */
export type KnownBinding = ClientBinding & { port: number; startedUtc: string; digest: string }

export function isWhollyKnown(binding: ClientBinding): binding is KnownBinding {
  const { port, startedUtc, digest } = binding
  return Boolean(port && startedUtc && /^[0-9a-f]{64}$/.test(digest ?? ''))
}

export type Mark = keyof ClientMarks

const everyMark: Mark[] = ['client', 'port', 'startedUtc', 'digest']

/** Whether the account counts on another client than this one. */
type IsElsewhere = (accountId: number, client: Pick<ObservedClient, 'pid'>) => boolean

/**
 * Holds requests that wait to the client for which they were admitted:
 *
 *     const binding = bindings.admit(request)
 *     const reply = await engineLeg({ port: binding.port, ... })
 *     bindings.confirm(binding, 'The client changed during the read.')
 */
export class ClientBindings {
  readonly #clients: ReadonlyMap<number, ObservedClient>
  readonly #isElsewhere: IsElsewhere

  constructor(clients: ReadonlyMap<number, ObservedClient>, isElsewhere: IsElsewhere = () => false) {
    this.#clients = clients
    this.#isElsewhere = isElsewhere
  }

  /** Asks the identity gate, whose refusals reach the caller unchanged. */
  admit(request: unknown, freshMs?: number): ClientBinding {
    const identity = authorizeDailyPolicyRequest(request, { clients: this.#clients, freshMs })
    return { identity, ...marksOf(this.#clients.get(identity.pid) as ObservedClient) }
  }

  /**
   * The clients that show the account. Until the one on which it counts shows that it has left, no other is among them:
   * that may still show what the account was before it was taken over.
   */
  showing(accountId: number): ObservedClient[] {
    const clients = [...this.#clients.values()]
    const shown = clients.filter(({ result }) => accountOf(result)?.AccountId === accountId)
    const counting = clients.filter(client => !this.#isElsewhere(accountId, client))
    const hasLeft = counting.every(client => client.result?.ok && !shown.includes(client))
    return hasLeft ? shown : shown.filter(client => counting.includes(client))
  }

  /** The first client whose observer shows the account now; a stale one does not keep the next from being found. */
  find(accountId: number): (ClientBinding & { port: number }) | null {
    for (const { pid, sessionId, port } of this.showing(accountId)) {
      if (!port) continue
      try {
        return { ...this.admit({ pid, sessionId, accountId }), port }
      } catch {
        // Refused, so it does not show the account now.
      }
    }
    return null
  }

  /** Admits the request anew. Throws `refusal` when one of the marks is no longer what it was. */
  confirm(binding: ClientBinding, refusal: string, marks = everyMark): void {
    this.admit(binding.identity)
    if (!this.isCurrent(binding, marks)) throw new Error(refusal)
  }

  /** Whether the client is still the same and shows the same account, however long ago it was read. */
  isCurrent({ identity, ...bound }: ClientBinding, marks = everyMark): boolean {
    const client = this.#clients.get(identity.pid)
    if (client?.sessionId !== identity.sessionId || accountOf(client.result)?.AccountId !== identity.accountId)
      return false
    const now = marksOf(client)
    return marks.every(mark => now[mark] === bound[mark])
  }
}

function marksOf(client: ObservedClient): ClientMarks {
  const { StartedUtc: startedUtc = null, GameAssemblySha256: digest = null } = okSnapshot(client.result)?.state ?? {}
  return { client, port: client.port, startedUtc, digest }
}
