import { createPublicKey, type KeyObject } from 'node:crypto'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { get } from 'node:https'
import { parseRelease, type Release } from './release.ts'
import { isEd25519, MAX_MANIFEST_BYTES, verifyManifest } from './update-manifest.ts'
import { WindowsUpdater } from './windows-updater.ts'

const MANIFEST = 'latest.yml'
const MAX_SILENCE_MS = 30_000
const MAX_REDIRECTS = 5

/** Fails when the feed file does not name a feed over HTTPS and the key that signs its releases. */
export function createSignedWindowsUpdater(feedFile: string, version: string): WindowsUpdater {
  const feed = JSON.parse(readFileSync(feedFile, 'utf8'))
  const url = new URL(feed.url)
  if (url.protocol !== 'https:' || url.username || url.password || url.search || url.hash)
    throw new Error('Windows updates require a public HTTPS feed.')
  const key = createPublicKey(feed.publicKey)
  if (!isEd25519(key)) throw new Error('Windows updates require an Ed25519 public key.')
  return new WindowsUpdater(new SignedUpdateProvider({ url, key, version }), version)
}

interface SignedUpdateProviderOptions {
  /** The folder in which the manifest and its installer lie. */
  url: URL
  key: KeyObject
  /** Installed here. */
  version: string
  /** How long the feed may stay silent. */
  maxSilenceMs?: number
}

/** Hands out nothing of a manifest whose signature does not hold. */
export class SignedUpdateProvider {
  readonly #url: URL
  readonly #key: KeyObject
  readonly #version: string
  readonly #maxSilenceMs: number

  constructor({ url, key, version, maxSilenceMs = MAX_SILENCE_MS }: SignedUpdateProviderOptions) {
    this.#url = new URL(`${url.href.replace(/\/$/, '')}/`)
    this.#key = key
    this.#version = version
    this.#maxSilenceMs = maxSilenceMs
  }

  async latestRelease(): Promise<Release> {
    const chunks: Buffer[] = []
    let length = 0
    for await (const chunk of await this.open(MANIFEST, AbortSignal.timeout(this.#maxSilenceMs))) {
      chunks.push(chunk)
      length += chunk.length
      if (length > MAX_MANIFEST_BYTES) break
    }
    return parseRelease(verifyManifest(Buffer.concat(chunks).toString(), this.#version, this.#key))
  }

  /** Opens a file of the feed. A reader that stops early ends the transfer. */
  async open(name: string, signal?: AbortSignal): Promise<AsyncIterable<Buffer>> {
    let url = new URL(name, this.#url)
    for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
      const response = await this.#httpRequest(url, signal)
      const { statusCode = 0, headers } = response
      if (statusCode === 200) return response
      response.destroy()
      if (statusCode < 300 || statusCode >= 400 || !headers.location) throw new Error(`${name} answered ${statusCode}.`)
      url = new URL(headers.location, url)
    }
    throw new Error(`${name} is redirected more than ${MAX_REDIRECTS} times.`)
  }

  /** `get` itself refuses every other protocol. */
  async #httpRequest(url: URL, signal?: AbortSignal): Promise<IncomingMessage> {
    const request = get(url, { agent: false, timeout: this.#maxSilenceMs, signal })
    request.on('timeout', () => request.destroy(new Error(`The feed has been silent for ${this.#maxSilenceMs} ms.`)))
    // What fails later reaches whoever reads the response.
    request.on('error', () => {})
    const [response] = await once(request, 'response')
    return response
  }
}
