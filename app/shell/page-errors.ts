import type { Protocol } from 'devtools-protocol'
import type { Page } from './browser-page.ts'
import type { DebuggingPipe } from './debugging-pipe.ts'

/** A page that dies as soon as it is there is not loaded again and again: the games need the machine. */
const RELOAD_AFTER_MS = 5000

/** Reports the page's uncaught errors, its error messages and everything that it could not load. */
export async function watchPageErrors(pipe: DebuggingPipe, page: Page, report: (text: string) => void): Promise<void> {
  const { send, mainFrame } = page
  pipe.on('Runtime.exceptionThrown', ({ exceptionDetails: { exception, text } }) =>
    report(exception?.description ?? text),
  )
  pipe.on('Runtime.consoleAPICalled', ({ type, args }) => {
    if (type === 'error') report(args.map(argumentText).join(' '))
  })
  pipe.on('Log.entryAdded', ({ entry: { level, text, url } }) => {
    if (level === 'error' && !refusedWindow.test(text)) report(url ? `${text} (${url})` : text)
  })
  // A page that outgrew its heap, for instance, or that a system without memory killed: the operator gets a fresh one.
  let reloadedAt = Number.NEGATIVE_INFINITY
  pipe.on('Target.targetCrashed', ({ targetId }) => {
    if (targetId !== mainFrame) return
    report('The page ended unexpectedly and was loaded again.')
    const now = performance.now()
    reloadedAt = Math.max(now, reloadedAt + RELOAD_AFTER_MS)
    setTimeout(() => send('Page.reload').catch(() => {}), reloadedAt - now)
  })
  await send('Log.enable')
}

function argumentText({ value, description }: Protocol.Runtime.RemoteObject): string {
  return description ?? String(value)
}

/** What the browser says when it keeps the page from opening a window, as it should. */
const refusedWindow = /^Blocked opening .* in a new window/
