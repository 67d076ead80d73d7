import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { GalleryPicture } from '../../shared/banner-gallery.ts'
import type { SchemeResponse } from '../../shell/platform.ts'
import { writeDurablyAsync } from '../files/durable-file.ts'
import { catalogImage, type Gallery, readCatalog, readWithin } from './gallery.ts'

const IMAGE_LIMIT = 32 * 1024 * 1024

const mediaTypes = { png: 'image/png', jpg: 'image/jpeg', webp: 'image/webp' }

type ImageFormat = keyof typeof mediaTypes

/** The pictures that the operator brought for the window's banners, and the gallery from which they can be taken. */
export class BannerArtwork {
  readonly #folder: string
  readonly #defaultCatalog: string | undefined
  /** Read when it is first needed. A failure stays until another gallery is connected. */
  #gallery: Promise<Gallery | null> | undefined

  constructor(folder: string, defaultCatalog?: string) {
    this.#folder = folder
    this.#defaultCatalog = defaultCatalog
  }

  /** Null when no gallery is connected. */
  async list(): Promise<GalleryPicture[] | null> {
    const gallery = await this.#loadCatalog().catch(() => {
      throw new Error('The connected gallery is unavailable. Reconnect its catalog.json file.')
    })
    return gallery && [...gallery.entries.values()].map(({ id, name, search }) => ({ id, name, search }))
  }

  async connect(file: string): Promise<GalleryPicture[] | null> {
    const gallery = await readCatalog(file)
    await writeDurablyAsync(this.#source, file)
    this.#gallery = Promise.resolve(gallery)
    return this.list()
  }

  async importFromCatalog(id: unknown): Promise<string> {
    if (typeof id !== 'string') throw new Error('Choose a gallery image.')
    const gallery = await this.#loadCatalog()
    const entry = gallery?.entries.get(id)
    if (!gallery || !entry) throw new Error('The image is no longer in the connected gallery.')
    return this.importFile(await catalogImage(gallery.root, entry.original))
  }

  /** Answers the id under which banners name the picture: its content, so the same picture is there only once. */
  async importFile(file: string): Promise<string> {
    const bytes = await readWithin(file, IMAGE_LIMIT)
    const digest = await crypto.subtle.digest('SHA-256', bytes)
    const name = `${Buffer.from(digest).toString('hex')}.${imageFormat(bytes)}`
    await writeDurablyAsync(join(this.#folder, name), bytes)
    return `local/${name}`
  }

  /** Answers the addresses by which the page shows pictures. What cannot be shown is not found, whatever the reason. */
  async serve(address: string, allowCatalog: boolean): Promise<SchemeResponse> {
    try {
      const file = await this.#fileAt(address, allowCatalog)
      if (file) return shown(await readWithin(file, IMAGE_LIMIT))
    } catch {
      // Not found.
    }
    return { status: 404, headers: {}, body: '' }
  }

  async #fileAt(address: string, allowCatalog: boolean): Promise<string | null> {
    const [, host, key] = /^corva-art:\/\/(image|thumb)\/([0-9a-z.]+)$/.exec(address) ?? []
    if (!host || !key) return null
    if (host === 'image') return /^[0-9a-f]{64}\.(png|jpg|webp)$/.test(key) ? join(this.#folder, key) : null
    const gallery = allowCatalog ? await this.#loadCatalog() : null
    const entry = gallery?.entries.get(key)
    return gallery && entry ? catalogImage(gallery.root, entry.thumbnail) : null
  }

  get #source(): string {
    return join(this.#folder, 'gallery-source.txt')
  }

  #loadCatalog(): Promise<Gallery | null> {
    this.#gallery ??= this.#readConnectedCatalog()
    return this.#gallery
  }

  async #readConnectedCatalog(): Promise<Gallery | null> {
    const connected = await unlessMissing(readFile(this.#source, 'utf8'))
    const gallery = connected ? await unlessMissing(readCatalog(connected)) : null
    return gallery ?? (this.#defaultCatalog ? unlessMissing(readCatalog(this.#defaultCatalog)) : null)
  }
}

async function unlessMissing<T>(reading: Promise<T>): Promise<T | null> {
  try {
    return await reading
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
}

function shown(bytes: Buffer): SchemeResponse {
  const headers = {
    'Content-Type': mediaTypes[imageFormat(bytes)],
    'X-Content-Type-Options': 'nosniff',
    'Cache-Control': 'private, max-age=3600',
  }
  return { status: 200, headers, body: bytes }
}

/** Judged by the content alone: names say anything. */
function imageFormat(bytes: Buffer): ImageFormat {
  const begins = (text: string, at = 0) => bytes.toString('latin1', at, at + text.length) === text
  if (begins('\x89PNG\r\n\x1a\n')) return 'png'
  if (begins('\xff\xd8\xff')) return 'jpg'
  if (begins('RIFF') && begins('WEBP', 8)) return 'webp'
  throw new Error('Choose a PNG, JPEG or WebP image.')
}
