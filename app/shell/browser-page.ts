import { setTimeout as delay } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import type { DebuggingPipe, Send } from './debugging-pipe.ts'

/** The one page that the browser shows. */
export interface Page {
  send: Send
  mainFrame: Protocol.Page.FrameId
  /** Resolves when the operator closes the window. */
  closed: Promise<void>
}

/**
 * Takes hold of the browser's first page; any other that a shortcut or a click opens is closed at once, and so are
 * tools that look into the page, unless they are wanted.
 */
export async function attachToPage(pipe: DebuggingPipe, developerTools = false, startedOn = 'data:'): Promise<Page> {
  const { promise: first, resolve: take } = Promise.withResolvers<Protocol.Target.AttachedToTargetEvent>()
  let taken = false
  pipe.on('Target.attachedToTarget', attached => {
    const { type, targetId, url } = attached.targetInfo
    const isTool = url.startsWith('devtools:')
    // A browser may have workers and hidden helpers of its own.
    if (isTool ? developerTools : type !== 'page') return
    // Edge also has pages that no window shows, and may name them before ours, which for a moment has no address yet.
    if (!taken && url !== '' && !url.startsWith(startedOn)) return
    if (taken) pipe.send('Target.closeTarget', { targetId }).catch(() => {})
    taken = true
    take(attached)
  })
  await pipe.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true })
  const { sessionId, targetInfo } = await first
  const { targetId } = targetInfo
  const closed = new Promise<void>(resolve => {
    pipe.on('Target.detachedFromTarget', gone => {
      if (gone.sessionId === sessionId) resolve()
    })
  })
  const send = pipe.session(sessionId)
  // The second is answered by the page's own process: a window without one would stay empty.
  await Promise.all([pipe.send('Target.setDiscoverTargets', { discover: true }), send('Page.enable')])
  return { send, mainFrame: targetId, closed }
}

/**
 * The browser starts on an empty page, which nobody would leave again. A mouse has a button that goes back to it, and who
 * loads the window anew before the page is there loads that one.
 */
export function keepOnPage(pipe: DebuggingPipe, { send, mainFrame }: Page, url: string): void {
  // Refused while another load is under way, which then does it.
  pipe.on('Page.loadEventFired', () => void send('Page.resetNavigationHistory').catch(() => {}))
  pipe.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === mainFrame && frame.url.startsWith('data:')) send('Page.navigate', { url }).catch(() => {})
  })
}

/** How long a browser may keep silent about a page that it was told to load. */
const PATIENCE_MS = 10_000
/** What it says of a load in whose place another one has begun. */
const OVERTAKEN = 'net::ERR_ABORTED'

/**
 * Resolves when the page at this address has loaded; the page that it replaces may still be loading itself. On a busy
 * machine a browser that has only just started can forget to tell of it: then the page is loaded again.
 */
export async function loadPage(pipe: DebuggingPipe, page: Page, url: string, patience = PATIENCE_MS): Promise<void> {
  const { send, mainFrame } = page
  const loaded = new Promise<true>(resolve => {
    let arrived = false
    pipe.on('Page.frameNavigated', ({ frame }) => {
      arrived ||= frame.id === mainFrame && frame.url === url
    })
    pipe.on('Page.loadEventFired', () => {
      if (arrived) resolve(true)
    })
  })
  const { errorText } = await send('Page.navigate', { url })
  if (errorText && errorText !== OVERTAKEN) throw new Error(`${url} did not load: ${errorText}`)
  const isLoaded = await Promise.race([loaded, delay(patience, false, { ref: false })])
  if (!isLoaded) await loadPage(pipe, page, url, 2 * patience)
}
