import type { Send } from './debugging-pipe.ts'
import { decode, encode } from './plain-data.ts'

/** Runs text as the body of an asynchronous function in the page; what it throws arrives with its name and message. */
export async function runInPage(send: Send, body: string): Promise<unknown> {
  const expression = `(${runBody})(${JSON.stringify(body)}, ${encode})`
  const { result: promise } = await send('Runtime.evaluate', { expression })
  // By its name, because the page throws away what waits for ever and has none.
  const { result } = await send('Runtime.awaitPromise', { promiseObjectId: promise.objectId as string })
  const outcome = decode(result.value) as Outcome
  if (outcome.thrown) throw Object.assign(new Error(outcome.thrown.message), { name: outcome.thrown.name })
  return outcome.value
}

interface Outcome {
  value?: unknown
  thrown?: { name: string; message: string }
}

/** Runs in the page: uses nothing from outside itself. */
async function runBody(body: string, encodeText: (outcome: Outcome) => string): Promise<string> {
  try {
    const AsyncFunction = (async () => {}).constructor as FunctionConstructor
    return encodeText({ value: await new AsyncFunction(body)() })
  } catch (error) {
    const { name, message } = error instanceof Error ? error : new Error(String(error))
    return encodeText({ thrown: { name, message } })
  }
}
