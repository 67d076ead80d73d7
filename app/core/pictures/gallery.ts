import { realpath } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { GalleryPicture } from '../../shared/banner-gallery.ts'
import { isRecord } from '../../shared/shape.ts'
import { isInside, readBounded } from '../files/bounded-file.ts'

/** A folder of pictures that another program keeps, as its catalogue describes it. */
export interface Gallery {
  root: string
  /** By id, in the catalogue's order. */
  entries: Map<string, BannerGalleryEntry>
}

interface BannerGalleryEntry extends GalleryPicture {
  /** Paths within the gallery. */
  original: string
  thumbnail: string
}

const MEBIBYTE = 1024 * 1024
const CATALOG_LIMIT = 4 * MEBIBYTE
const MAX_ITEMS = 10_000
const NO_CATALOG = 'Choose the gallery’s catalog.json file.'

export async function readCatalog(file: string): Promise<Gallery> {
  const items = itemsIn(await readWithin(file, CATALOG_LIMIT))
  const entries = new Map<string, BannerGalleryEntry>()
  for (const entry of items.map(entryOf)) if (entry) entries.set(entry.id, entry)
  if (entries.size === 0) throw new Error('The gallery catalog contains no supported images.')
  return { root: await realpath(dirname(file)), entries }
}

/** Where a picture of the gallery really is. A link may lead anywhere, but only what is in the gallery is shown. */
export async function catalogImage(root: string, path: string): Promise<string> {
  const file = await realpath(join(root, path))
  if (!isInside(root, file)) throw new Error('The image is outside the gallery folder.')
  return file
}

export async function readWithin(file: string, limit: number): Promise<Buffer> {
  const bytes = await readBounded(file, limit)
  if (!bytes) throw new Error(`Choose a file smaller than ${limit / MEBIBYTE} MiB.`)
  return bytes
}

function itemsIn(bytes: Buffer): unknown[] {
  const catalog = parse(new TextDecoder().decode(bytes))
  if (!isRecord(catalog) || !Array.isArray(catalog.items) || catalog.items.length > MAX_ITEMS)
    throw new Error(NO_CATALOG)
  return catalog.items
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch (error) {
    throw new Error(NO_CATALOG, { cause: error })
  }
}

/** Null for an item of a kind that is not shown. */
function entryOf(item: unknown): BannerGalleryEntry | null {
  if (!isRecord(item)) return null
  const { id, title, original, thumbnail, name, group, areas, themes } = item
  const isNamed = isText(id) && /^[0-9a-f]{20}$/.test(id) && isText(title) && title.trim() !== ''
  if (!isNamed || !isText(original) || thumbnail !== `thumbnails/${id}.webp`) return null
  if (!/^originals\/[\w.-]+\.(png|jpe?g|webp)$/i.test(original)) return null
  const words = [name, group, ...listOf(areas), ...listOf(themes)].filter(isText)
  return { id, name: title.slice(0, 160), search: words.join(' ').slice(0, 400), original, thumbnail }
}

function isText(value: unknown): value is string {
  return typeof value === 'string'
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}
