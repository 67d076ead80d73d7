import type { Page } from 'playwright-core'
import * as demo from '../../app/core/observation/demo-fixtures.ts'
import type { ArgsOf, Method, ResultOf } from '../../app/shared/requests.ts'
import { type Answer, ORIGIN, push } from './window-page.ts'
import { WindowlessCore } from './windowless-core.ts'

/** A core in demo mode, for a page in a browser: what an editor saves goes into real stores. `answers` speak in its place. */
export class DemoCore {
  readonly asked: [method: string, ...args: unknown[]][] = []
  readonly answers: Record<string, Answer> = {}
  /** Hears what the core announces. */
  page: Page | undefined
  readonly #core = new WindowlessCore({
    demo,
    pageUrl: `${ORIGIN}index.html`,
    onPush: (name, payload) => {
      // A page that is just being closed hears nothing more.
      if (this.page && !this.page.isClosed()) push(this.page, name, payload).catch(() => {})
    },
  })

  /** The folder of its stores */
  get profile(): string {
    return this.#core.profile
  }

  answer(method: string, args: never[]): unknown {
    this.asked.push([method, ...args])
    const answer = this.answers[method]
    return answer ? answer(...args) : this.#core.handle(method, args)
  }

  /** Asks as another view of the window would. */
  ask<M extends Method>(method: M, ...args: ArgsOf<M>): Promise<ResultOf<M>> {
    return this.#core.ask(method, ...args)
  }

  stop(): void {
    this.#core.stop()
  }
}
