/** Runs something once, after a delay in milliseconds; the answer cancels it. */
export type After = (delay: number, run: () => void) => () => void

export const after: After = (delay, run) => {
  const timer = setTimeout(() => {
    try {
      run()
    } catch (error) {
      // Nobody else would catch it, and the core would end for all accounts.
      console.error('What was due has failed:', error)
    }
  }, delay)
  return () => clearTimeout(timer)
}
