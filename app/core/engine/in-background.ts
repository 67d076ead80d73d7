/** For work that nobody waits for: should it fail after all, that is reported and ends nothing else. */
export function inBackground(source: string, work: Promise<unknown>): void {
  work.catch(error => console.error(`${source}:`, error))
}
