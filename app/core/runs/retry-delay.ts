import { MINUTE_MS } from '../../shared/time.ts'

/** How long something is left alone after it was tried: twice as long after each try that changed nothing. */
export function retryDelay(fruitless: number): number {
  return Math.min(2 ** fruitless, 30) * MINUTE_MS
}
