import {
  either,
  fits,
  INT32_MAX,
  type Infer,
  integer,
  integerIn,
  matching,
  nullable,
  oneOf,
  type RecordOf,
  record,
  rule,
  type Shape,
  string,
  textOf,
} from '../../shared/shape.ts'
import { isFreshTime } from '../../shared/time.ts'
import type { ClientBinding } from '../observation/client-binding.ts'
import { decodePng, isFramedPng } from './png.ts'

/** The pictures of an account, each with the member of the game's selection that says which one it is. */
const selections = { avatar: 'avatarId', frame: 'frameId', champion: 'featuredHeroId' } as const

export type Slot = keyof typeof selections
export const slots = Object.keys(selections) as Slot[]

const MAX_SIDE = 512

const selectionId = integerIn(0, INT32_MAX)
const pictureKey = matching(/^[0-9a-f]{64}$/)
const profilePng: Shape<string> = rule('a profile picture', text => {
  const bytes = decodePng(text)
  return bytes !== null && isFramedPng(bytes, MAX_SIDE)
})

/** One picture of an account; `key` is the engine's name for these very pixels. */
export const profilePicture = { id: selectionId, key: pictureKey, png: profilePng }

export type ProfilePicture = RecordOf<typeof profilePicture>

export type Pictures = Record<Slot, ProfilePicture | null>

const none = oneOf(null)
const profileImage = either(
  /** Nothing is selected, or the engine cannot tell what it looks like. */
  record({ status: oneOf('absent', 'unavailable'), key: none, png: none }),
  either(
    /** The stored picture with this key is still right. */
    record({ status: oneOf('cached'), key: pictureKey, png: none }),
    record({ status: oneOf('image'), key: pictureKey, png: profilePng }),
  ),
)

const profileReport = record({
  version: oneOf(1),
  pid: integer,
  startedUtc: string,
  digest: string,
  capturedUtc: string,
  selection: record({
    accountId: integer,
    name: textOf(1, 64),
    avatarId: selectionId,
    frameId: nullable(selectionId),
    featuredHeroId: nullable(selectionId),
    skinId: nullable(selectionId),
  }),
  avatar: profileImage,
  frame: profileImage,
  champion: profileImage,
})

type ProfileReport = Infer<typeof profileReport>

/** A report that is about the account as it was bound, and from now; null for any other. */
export function checkedReport(report: unknown, binding: ClientBinding, now: number): ProfileReport | null {
  if (!fits(profileReport, report)) return null
  const { identity, startedUtc, digest } = binding
  const isOfClient = report.pid === identity.pid && report.startedUtc === startedUtc && report.digest === digest
  const isOfAccount = report.selection.accountId === identity.accountId
  return isOfClient && isOfAccount && isFreshTime(report.capturedUtc, now) ? report : null
}

/** What each slot shows, with the stored pictures where they are still right; null when a slot makes no sense. */
export function picturesIn(report: ProfileReport, stored: Pictures): Pictures | null {
  const pictures: Pictures = { avatar: null, frame: null, champion: null }
  for (const slot of slots) {
    const picture = pictureIn(slot, report, stored[slot])
    if (picture === undefined) return null
    pictures[slot] = picture
  }
  return pictures
}

function pictureIn(slot: Slot, { selection, [slot]: image }: ProfileReport, stored: ProfilePicture | null) {
  const id = selection[selections[slot]]
  if (image.status === 'unavailable') return null
  if (image.status === 'absent') return id === null ? null : undefined
  // The picture of a champion in a skin would be another one.
  if (id === null || (slot === 'champion' && selection.skinId !== null)) return undefined
  if (image.status === 'image') return { id, key: image.key, png: image.png }
  return stored?.id === id && stored.key === image.key ? stored : undefined
}
