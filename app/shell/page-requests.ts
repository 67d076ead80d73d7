import { readFile } from 'node:fs/promises'
import type { Protocol } from 'devtools-protocol'
import type { DebuggingPipe } from './debugging-pipe.ts'
import { contentType, fileInFolder } from './page-files.ts'
import type { SchemeResponse } from './platform.ts'

export type ServeScheme = (url: string) => Promise<SchemeResponse>

interface RequestRules {
  /** The one document that the window's main frame may show. */
  pageUrl: string
  pageFolder: string
  icon: string
  mainFrame: Protocol.Page.FrameId
  schemes: ReadonlyMap<string, ServeScheme>
}

/** Answers every request of the browser here, so that none reaches a network or a disk by itself. */
export async function serveRequests(pipe: DebuggingPipe, rules: RequestRules): Promise<void> {
  pipe.on('Fetch.requestPaused', async ({ requestId, request, resourceType, frameId }) => {
    const leavesPage = resourceType === 'Document' && frameId === rules.mainFrame && request.url !== rules.pageUrl
    try {
      if (leavesPage) await pipe.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      else await pipe.send('Fetch.fulfillRequest', { requestId, ...fulfilment(await respond(request.url, rules)) })
    } catch {
      // The page that asked is gone.
    }
  })
  await pipe.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] })
}

async function respond(url: string, rules: RequestRules): Promise<SchemeResponse> {
  const serve = rules.schemes.get(new URL(url).protocol.slice(0, -1))
  if (serve) return serve(url).catch(error => ({ status: 500, headers: {}, body: String(error) }))
  const path = localFile(url, rules)
  const body = path && (await readFile(path).catch(() => null))
  if (!path || !body) return { status: 404, headers: {}, body: '' }
  const headers = { 'content-type': contentType(path), ...(url === rules.pageUrl ? pageHeaders : {}) }
  return { status: 200, headers, body }
}

/** Scripts and storage as usual, but no window of its own and no other program. */
const pageHeaders = {
  'content-security-policy': 'sandbox allow-scripts allow-same-origin allow-forms allow-modals',
}

function localFile(url: string, { pageUrl, pageFolder, icon }: RequestRules): string | null {
  const { origin, pathname } = new URL(url)
  if (origin !== new URL(pageUrl).origin) return null
  return pathname === '/favicon.ico' ? icon : fileInFolder(pageFolder, pathname)
}

function fulfilment({ status, headers, body }: SchemeResponse) {
  return {
    responseCode: status,
    responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
    body: Buffer.from(body).toString('base64'),
  }
}
