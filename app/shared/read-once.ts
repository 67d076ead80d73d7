import type { ActionRun } from './action-runs.ts'

type Printed = Readonly<Pick<ActionRun, 'output'>>

/**
 * Finds out once what a run printed: the texts are long, and several parts ask for them with every sample. For as long
 * as the run prints nothing more, the answer stays the same object.
 */
export function readOnce<T>(read: (output: string) => T): (run: Printed) => T {
  const found = new WeakMap<Printed, { output: string; answer: T }>()
  return run => {
    const known = found.get(run)
    if (known?.output === run.output) return known.answer
    const answer = read(run.output)
    found.set(run, { output: run.output, answer })
    return answer
  }
}

/** The first line of a form. Whether a text contains a piece of it shows much faster than the form itself. */
export function findLine(output: string, piece: string, form: RegExp): RegExpExecArray | null {
  return output.includes(piece) ? form.exec(output) : null
}
