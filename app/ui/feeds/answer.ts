import { useEffect } from 'react'
import { useKeyed, useLatest } from './keyed.ts'
import { Listenable, useListenable } from './listenable.ts'
import { Poll, untilNextTry } from './poll.ts'

interface Question<Answer> {
  /** What is asked about, such as an account. Null asks nothing; another subject forgets the answer. */
  about: string | null
  /** A change asks once more. The last answer stands meanwhile. */
  again?: unknown
  /** A change asks at once where there is no whole answer yet: now there may be one. */
  chance?: unknown
  ask: () => Promise<Answer>
  /** Whether an answer is whole. One that is not is shown all the same, until there is a better one. */
  isWhole?: (answer: Answer) => boolean
}

interface Known<Answer> {
  /** Null until it was given. The last one stays beside a later error. */
  answer: Answer | null
  error: string | null
  /** The last two tries have failed: that is more than a moment in which the game could not be read. */
  isLasting: boolean
}

export interface Answered<Answer> extends Known<Answer> {
  /** Takes what came another way. An answer under way is older news. */
  adopt: (answer: Answer) => void
}

/** What the core answers to a question that is asked until it is answered, and then no more. */
export function useAnswer<Answer>(question: Question<Answer>): Answered<Answer> {
  const { about, again, chance } = question
  const latest = useLatest(question)
  const inquiry = useKeyed(String(about), () => new Inquiry<Answer>(latest))
  // Before the question itself, which would be asked twice at first.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it only tells when
  useEffect(() => inquiry.hurry(), [inquiry, chance])
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever passes another `again` wants to hear once more
  useEffect(() => (about === null ? undefined : inquiry.ask()), [inquiry, about, again])
  return { ...useListenable(inquiry), adopt: inquiry.adopt }
}

class Inquiry<Answer> extends Listenable<Known<Answer>> {
  readonly #question: { readonly current: Question<Answer> }
  #poll: Poll<Answer> | undefined

  constructor(question: { readonly current: Question<Answer> }) {
    super({ answer: null, error: null, isLasting: false })
    this.#question = question
  }

  /** Answers with how to call it off. */
  ask(): () => void {
    this.#forgetError()
    const poll = new Poll<Answer>({
      read: () => this.#question.current.ask(),
      adopt: answer => this.#take(answer),
      fail: error => this.renew({ ...this.state, error, isLasting: this.state.error !== null }),
      every: untilNextTry,
    })
    this.#poll = poll
    return () => poll.stop()
  }

  hurry(): void {
    this.#forgetError()
    this.#poll?.readNow()
  }

  readonly adopt = (answer: Answer): void => {
    this.#poll?.outdate()
    this.#take(answer)
  }

  #forgetError(): void {
    if (this.state.error !== null) this.renew({ ...this.state, error: null, isLasting: false })
  }

  #take(answer: Answer): void {
    this.renew({ answer, error: null, isLasting: false })
    const { isWhole } = this.#question.current
    if (isWhole?.(answer) ?? true) this.#poll?.stop()
  }
}
