/*
 * Keeps each picture as a JSON file together with its account, slot and a checksum over all of
 * these. `save` and `cached` compute the checksum through the same function, so a change to its
 * input makes every stored file count as damaged.
 */
import { createHash } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { fits, integerIn, oneOf, record, string } from '../../shared/shape.ts'
import { readBounded } from '../files/bounded-file.ts'
import { writeCached } from '../files/durable-file.ts'
import { MAX_PNG_BASE64 } from './png.ts'
import { type ProfilePicture, profilePicture, type Slot, slots } from './profile-report.ts'

/**
 * A stored picture must pass the same rules as one that the game has just sent.
 */
const profileArtRecord = record({ account: integerIn(1), slot: oneOf(...slots), ...profilePicture, checksum: string })
/** A picture and the members around it. */
const MAX_BYTES = MAX_PNG_BASE64 + 512

/** The pictures of accounts on disk: one file for each account and slot. */
export class ProfileArt {
  readonly #folder: string

  constructor(folder: string) {
    this.#folder = folder
  }

  file(account: number, slot: Slot): string {
    return join(this.#folder, `${account}-${slot}.json`)
  }

  /** Null also for a file that is damaged or was changed by hand: the game sends the picture again. */
  async cached(account: number, slot: Slot): Promise<ProfilePicture | null> {
    try {
      const bytes = await readBounded(this.file(account, slot), MAX_BYTES)
      // When there are no bytes, `String(null)` parses to null, which the record refuses.
      const stored: unknown = JSON.parse(String(bytes))
      // A file copied to another account's or slot's name is refused here, though its checksum is
      // right.
      if (!fits(profileArtRecord, stored) || stored.account !== account || stored.slot !== slot) return null
      const { id, key, png } = stored
      return stored.checksum === checksumOf(account, slot, { id, key, png }) ? { id, key, png } : null
    } catch {
      return null
    }
  }

  save(account: number, slot: Slot, picture: ProfilePicture): Promise<void> {
    const { id, key, png } = picture
    const content = { account, slot, id, key, png, checksum: checksumOf(account, slot, picture) }
    return writeCached(this.file(account, slot), JSON.stringify(content))
  }

  remove(account: number, slot: Slot): Promise<void> {
    // With `force`, a file that does not exist is no error.
    return rm(this.file(account, slot), { force: true })
  }
}

function checksumOf(account: number, slot: Slot, { id, key, png }: ProfilePicture): string {
  return createHash('sha256')
    .update(JSON.stringify([account, slot, id, key, png]))
    .digest('hex')
}
