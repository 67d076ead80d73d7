/*
 * Turns champion ids into one picture for each family, looking in memory first, then in the
 * folder, and asking the game only for what neither has. A reply counts only while the admitted
 * binding is still current and the reply names the same process and digest. Its portraits are then
 * checked, written to the folder and remembered, so that a later `load` finds them without a
 * client.
 */
import { join } from 'node:path'
import { championFamilies } from '../../shared/champions.ts'
import { fits, INT32_MAX, integerIn, isRecord, list } from '../../shared/shape.ts'
import { engineJson, isSuccess } from '../engine/engine-leg.ts'
import { readBounded } from '../files/bounded-file.ts'
import { writeCached } from '../files/durable-file.ts'
import { type ClientBindings, isWhollyKnown, type KnownBinding } from '../observation/client-binding.ts'
import { decodeValidPng, isValidPngBuffer, MAX_PNG_BASE64, pngAddress } from './png.ts'

/** Pictures as PNG data addresses by the base id of the champion's family. */
type HeroPortraitMap = Record<string, string>

const MAX_REQUEST_IDS = 256
const MAX_MEMORY_ENTRIES = 96
/**
 * The largest request, 256 families, takes four batches, each with its own timeout.
 */
const BATCH_SIZE = 64
const TIMEOUT_MS = 20_000

const typeIdList = list(integerIn(1, INT32_MAX), { min: 1, max: MAX_REQUEST_IDS })

/** The game's portraits of champions. What was read once stays in the folder for good. */
export class HeroPortraits {
  readonly #bindings: ClientBindings
  readonly #folder: string
  /** The least recently used first. */
  readonly #memory = new Map<number, string>()

  constructor({ bindings, folder }: { bindings: ClientBindings; folder: string }) {
    this.#bindings = bindings
    this.#folder = folder
  }

  /** Answers what there is; the window may ask again for the rest. Without a missing one no client is needed. */
  async load(request: unknown, typeIds: number[]): Promise<HeroPortraitMap> {
    if (!fits(typeIdList, typeIds)) throw new Error('Invalid hero portrait ID list.')
    const portraits: HeroPortraitMap = {}
    const missing: number[] = []
    for (const baseId of championFamilies(typeIds)) {
      const known = await this.#readCached(baseId)
      if (known) portraits[baseId] = known
      else missing.push(baseId)
    }
    if (missing.length === 0) return portraits
    // Throws for a client that is unknown, even when some portraits were found. For one that is
    // not wholly known, those found are the answer.
    const binding = this.#bindings.admit(request)
    return isWhollyKnown(binding) ? { ...portraits, ...(await this.#fetch(binding, missing)) } : portraits
  }

  async #fetch(binding: KnownBinding, baseIds: number[]): Promise<HeroPortraitMap> {
    const portraits: HeroPortraitMap = {}
    for (let start = 0; start < baseIds.length; start += BATCH_SIZE) {
      if (!this.#bindings.isCurrent(binding)) break
      const batch = baseIds.slice(start, start + BATCH_SIZE)
      const reply = await readHeroPortraits(binding, batch)
      // A failed request says nothing about the next batch, so the loop goes on. A reply from
      // another client would only be repeated, so that ends it.
      if (!reply) continue
      // Asked again because the client may have changed while the reply was awaited.
      const sent = this.#bindings.isCurrent(binding) ? portraitsOf(binding, reply.body) : null
      if (!sent) break
      const addresses = await Promise.all(batch.map(baseId => this.#store(baseId, sent[baseId])))
      // Remembered only after the whole batch is stored, so the order in memory follows the batch
      // and not whichever write ended first.
      for (const [index, baseId] of batch.entries()) {
        const address = addresses[index]
        if (address) portraits[baseId] = this.#remember(baseId, address)
      }
    }
    return portraits
  }

  async #readCached(baseId: number): Promise<string | null> {
    const known = this.#memory.get(baseId)
    if (known) return this.#remember(baseId, known)
    // A missing or unreadable file counts as not cached, and so does a damaged one below; the game
    // is asked and the file written anew.
    const bytes = await readBounded(this.#file(baseId), MAX_PNG_BASE64).catch(() => null)
    return bytes && isValidPngBuffer(bytes) ? this.#remember(baseId, pngAddress(bytes.toString('base64'))) : null
  }

  /** Null for what is no portrait. One that cannot be written is still shown. */
  async #store(baseId: number, text: unknown): Promise<string | null> {
    const bytes = decodeValidPng(text)
    if (!bytes) return null
    await writeCached(this.#file(baseId), bytes).catch(() => {})
    // The cast holds because `decodeValidPng` gives null for anything but a string.
    return pngAddress(text as string)
  }

  #remember(baseId: number, address: string): string {
    // A Map keeps the place of a key that is set again, so only deleting it first moves it to the
    // end.
    this.#memory.delete(baseId)
    this.#memory.set(baseId, address)
    // The entry just set is last, so at 97 entries the first key is the one used longest ago.
    const [oldest] = this.#memory.keys()
    if (this.#memory.size > MAX_MEMORY_ENTRIES) this.#memory.delete(oldest as number)
    return address
  }

  #file(baseId: number): string {
    return join(this.#folder, `${baseId}.png`)
  }
}

/** Null when this batch cannot be had; the next one may. */
async function readHeroPortraits({ identity: { pid }, port }: KnownBinding, baseIds: number[]) {
  const leg = { leg: 'hero-portraits', query: { ids: baseIds.join() } }
  // The extra share leaves room for the JSON around the pictures: 64 ids allow 65 × 1,400,000 =
  // 91,000,000.
  const maxLength = (baseIds.length + 1) * MAX_PNG_BASE64
  const reply = await engineJson({ port, pid, ...leg, timeoutMs: TIMEOUT_MS, maxLength }).catch(() => null)
  return reply && isSuccess(reply.status) ? reply : null
}

function portraitsOf({ identity, startedUtc, digest }: KnownBinding, body: unknown): Record<string, unknown> | null {
  if (!isRecord(body) || body.version !== 1 || body.pid !== identity.pid) return null
  // A process id can be used again after a restart; the start time tells the two apart.
  const isOfClient = body.startedUtc === startedUtc && body.digest === digest
  return isOfClient && isRecord(body.portraits) ? body.portraits : null
}
