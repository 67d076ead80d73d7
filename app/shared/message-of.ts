/** What a caught failure says; anything can be thrown, and some errors have no words. */
export function messageOf(failure: unknown): string {
  return (failure instanceof Error && failure.message) || String(failure)
}
