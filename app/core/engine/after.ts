/** Runs something once, after a delay in milliseconds; the answer cancels it. */
export type After = (delay: number, run: () => void) => () => void

export const after: After = (delay, run) => {
  const timer = setTimeout(run, delay)
  return () => clearTimeout(timer)
}
