import type { AccountIdentity } from '../../shared/observation.ts'
import {
  type AnnouncePolicySaved,
  type ArgsOf,
  type Columns,
  type Method,
  type Requests,
  type ResultOf,
  requests,
} from '../../shared/requests.ts'
import { isRecord } from '../../shared/shape.ts'
import type { Sender } from '../../shell/platform.ts'

type Admitted<M extends Method> = Requests[M] extends { admits: 'account' }
  ? ArgsOf<M> extends [number, ...infer Rest]
    ? [account: AccountIdentity, ...Rest]
    : never
  : ArgsOf<M>

type Handler<M extends Method> = (
  ...args: Requests[M] extends { sender: true } ? [sender: Sender, ...Admitted<M>] : Admitted<M>
) => ResultOf<M> | Promise<ResultOf<M>>

/** One handler for every request; a missing or a superfluous one does not compile. */
export type Handlers = { [M in Method]: Handler<M> }

interface RequestServices {
  /** Whether to answer the requests that are only offered with developer tools. */
  developerTools: boolean
  /** Admits an `AccountIdentity` that a fresh read confirms. */
  authorizeDailyPolicy: (request: unknown) => AccountIdentity
  /** Finds and admits the client that shows an account. */
  squadGearAccount: (accountId: unknown) => AccountIdentity
  announcePolicySaved: AnnouncePolicySaved
  wakeRoutine: (accountId: number) => void
}

/** Answers the window's requests: proves the sender, admits the account, calls the handler, then spreads the news. */
export class RequestServer {
  readonly #services: RequestServices
  readonly #handlers = new Map<string, (...args: unknown[]) => unknown>()

  constructor(services: RequestServices) {
    this.#services = services
  }

  registerAll(handlers: Partial<Handlers>): void {
    for (const [method, handler] of Object.entries(handlers))
      this.registerAllowlisted(method, handler as (...args: unknown[]) => unknown)
  }

  registerAllowlisted(method: string, handler: (...args: unknown[]) => unknown): void {
    if (!Object.hasOwn(requests, method)) throw new Error(`The window may not send the request ${method}.`)
    const { developerTools }: Columns = requests[method as Method]
    if (!developerTools || this.#services.developerTools) this.#handlers.set(method, handler)
  }

  readonly handle = (method: string, args: unknown[], sender: Sender): unknown => {
    assertTrustedSender(sender.url, sender.window.pageUrl)
    const handler = this.#handlers.get(method)
    if (!handler) throw new Error(`NOT_AVAILABLE: ${method} is not offered here.`)
    const row: Columns = requests[method as Method]
    const admitted = this.#admit(row, args)
    const result = handler(...(row.sender ? [sender] : []), ...admitted)
    // A handler that does not wait runs to its end, news included, before anything else happens in the core.
    return result instanceof Promise
      ? result.then(value => this.#spread(row, admitted[0], value))
      : this.#spread(row, admitted[0], result)
  }

  #admit({ admits }: Columns, args: unknown[]): unknown[] {
    if (!admits) return args
    const admit = admits === 'identity' ? this.#services.authorizeDailyPolicy : this.#services.squadGearAccount
    return [admit(args[0]), ...args.slice(1)]
  }

  #spread({ announces, wakes }: Columns, account: unknown, result: unknown): unknown {
    const accountId = (isRecord(account) ? account.accountId : account) as number
    if (announces) this.#services.announcePolicySaved(accountId, announces, result)
    if (wakes) this.#services.wakeRoutine(accountId)
    return result
  }
}

/** Only the system's own page is answered; links that change nothing but its fragment keep it the same page. */
function assertTrustedSender(url: unknown, expected: string): void {
  if (typeof url !== 'string' || url.split('#', 1)[0] !== expected) throw new Error('Untrusted IPC sender.')
}
