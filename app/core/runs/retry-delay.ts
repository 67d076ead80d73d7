const RETRY_MS = 60_000
const LONGEST_RETRY_MS = 30 * RETRY_MS

/** How long something is left alone after it was tried: twice as long after each try that changed nothing. */
export function retryDelay(fruitless: number): number {
  return Math.min(RETRY_MS * 2 ** fruitless, LONGEST_RETRY_MS)
}
