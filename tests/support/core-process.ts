/*
 * Runs a core in a child process and puts questions to it by messages. The file plays both sides:
 * the class forks this very file, and the block at the end serves the questions there. Answers may
 * come in another order than the questions, so each is matched to its promise by id.
 */
import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import type { ArgsOf, Method, ResultOf } from '../../app/shared/requests.ts'
import { WindowlessCore } from './windowless-core.ts'

interface Question {
  id: number
  method: string
  args: unknown[]
}

type Answer = { id: number; result: unknown } | { id: number; refusal: string }

/** A windowless core in a process of its own, which can be killed amid its work. Another one goes on with its files. */
export class CoreProcess {
  readonly #process: ChildProcess
  readonly #answers = new Map<number, PromiseWithResolvers<unknown>>()
  #questions = 0

  constructor(profile: string, environment: Record<string, string>) {
    const env = { ...process.env, ...environment }
    this.#process = fork(import.meta.filename, [profile], { env, stdio: ['ignore', 'ignore', 'inherit', 'ipc'] })
    this.#process.on('message', (answer: Answer) => {
      const awaited = this.#answers.get(answer.id)
      if ('refusal' in answer) awaited?.reject(new Error(answer.refusal))
      else awaited?.resolve(answer.result)
      this.#answers.delete(answer.id)
    })
    // Without this, questions still open when the process ends would wait for ever.
    this.#process.on('exit', () => {
      for (const { reject } of this.#answers.values()) reject(new Error('The core has ended.'))
    })
  }

  ask<M extends Method>(method: M, ...args: ArgsOf<M>): Promise<ResultOf<M>> {
    const answer = Promise.withResolvers<unknown>()
    const id = this.#questions++
    this.#answers.set(id, answer)
    this.#process.send({ id, method, args } satisfies Question)
    return answer.promise as Promise<ResultOf<M>>
  }

  async kill(): Promise<void> {
    // Listens before the signal is sent, so the exit cannot be missed.
    const ended = once(this.#process, 'exit')
    this.#process.kill('SIGKILL')
    await ended
  }
}

// True only where the file is started itself, as by the fork, not where it is imported.
if (process.argv[1] === import.meta.filename) {
  const core = new WindowlessCore({ profile: process.argv[2] })
  const answer = async ({ id, method, args }: Question): Promise<Answer> => {
    try {
      return { id, result: await core.handle(method, args) }
    } catch (error) {
      // Only the message crosses over; the other side makes a new Error of it.
      return { id, refusal: (error as Error).message }
    }
  }
  process.on('message', async (question: Question) => process.send?.(await answer(question)))
  // Ends the child once its parent is gone.
  process.on('disconnect', () => process.exit())
}
