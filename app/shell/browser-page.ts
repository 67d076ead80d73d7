import type { Protocol } from 'devtools-protocol'
import type { DebuggingPipe, Send } from './debugging-pipe.ts'

/** The one page that the browser shows. */
export interface Page {
  send: Send
  mainFrame: Protocol.Page.FrameId
  /** Resolves when the operator closes the window or ends the page's process. */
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
    pipe.on('Target.targetCrashed', gone => {
      if (gone.targetId === targetId && gone.status === 'killed') resolve()
    })
  })
  await pipe.send('Target.setDiscoverTargets', { discover: true })
  return { send: pipe.session(sessionId), mainFrame: targetId, closed }
}

/** Resolves when the page at this address has loaded; the page that it replaces may still be loading itself. */
export async function loadPage(pipe: DebuggingPipe, { send, mainFrame }: Page, url: string): Promise<void> {
  const loaded = new Promise<void>(resolve => {
    let arrived = false
    pipe.on('Page.frameNavigated', ({ frame }) => {
      arrived ||= frame.id === mainFrame && frame.url === url
    })
    pipe.on('Page.loadEventFired', () => {
      if (arrived) resolve()
    })
  })
  const { errorText } = await send('Page.navigate', { url })
  if (errorText) throw new Error(`${url} did not load: ${errorText}`)
  await loaded
}
