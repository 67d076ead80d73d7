import { createHash } from 'node:crypto'
import { stamp } from '../app/shared/time.ts'
import type { Account } from './game/account.ts'
import type { Client } from './game/game.ts'
import { paintFrame, paintPortrait } from './pictures.ts'
import { GAME_DIGEST } from './snapshot.ts'

interface ProfileImage {
  status: 'absent' | 'unavailable' | 'cached' | 'image'
  key: string | null
  png: string | null
}

/** An account's name and pictures. A picture that the asking side already holds, by its key, is not sent again. */
export function readProfile(client: Client, account: Account, heldKeys: URLSearchParams, now: number) {
  const { avatarId, frameId, featuredHeroId, skinId } = account.profile
  const image = (slot: string, id: number | null, paint: (id: number) => Buffer): ProfileImage => {
    if (id === null) return { status: 'absent', key: null, png: null }
    const bytes = paint(id)
    const key = createHash('sha256').update(bytes).digest('hex')
    if (heldKeys.get(slot) === key) return { status: 'cached', key, png: null }
    return { status: 'image', key, png: bytes.toString('base64') }
  }
  return {
    version: 1,
    pid: client.pid,
    startedUtc: client.startedUtc,
    digest: GAME_DIGEST,
    capturedUtc: stamp(now),
    selection: { accountId: account.id, name: account.name, avatarId, frameId, featuredHeroId, skinId },
    avatar: image('avatar', avatarId, paintPortrait),
    frame: image('frame', frameId, paintFrame),
    champion:
      skinId === null
        ? image('champion', featuredHeroId, paintPortrait)
        : { status: 'unavailable', key: null, png: null },
  }
}

export function readPortraits(client: Client, familyIds: number[]) {
  return {
    version: 1,
    pid: client.pid,
    startedUtc: client.startedUtc,
    digest: GAME_DIGEST,
    portraits: Object.fromEntries(familyIds.map(id => [id, paintPortrait(id).toString('base64')])),
  }
}
