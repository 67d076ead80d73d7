import type { ClassicArenaPolicy } from './settings/classic-arena.ts'
import { boolean, type Infer, oneOf, record } from './shape.ts'

/** What else a copy takes over, besides rules that suit any account. */
export const copyInclusions = record({
  /** The positions in the Run order. */
  order: boolean,
  switches: boolean,
  /** The champions of the Campaign run. */
  assignments: boolean,
})

export const copyScope = oneOf('this-area', 'all-areas')

export interface CopyRequest {
  /** The Classic Arena, or everything that can be copied. */
  scope: Infer<typeof copyScope>
  include: Infer<typeof copyInclusions>
}

/** One value of the destination, as it is and as the copy would leave it. */
export interface CopyRow {
  area: string
  key: string
  label: string
  before: unknown
  after: unknown
  changed: boolean
}

/** Why something cannot be copied, which stops the whole copy. */
export interface CopyWarning {
  area: string
  key: string
  id: number
  code: string
  message: string
}

/** What applying the token's copy would change. */
export interface CopyPreview {
  token: string
  scope: CopyRequest['scope']
  /** The destination has Classic Arena rules of its own. */
  destinationSaved: boolean
  rows: CopyRow[]
  warnings: CopyWarning[]
  skipped: { area: string; reason: string }[]
  /** A warning keeps the copy from being applied. */
  blocked: boolean
  changed: boolean
}

export type CopyWriteResult = { area: string; kind: string; changed: true } & (
  | { saved: true; policy: string; value: unknown }
  | { saved: false; error: string }
)

export interface CopyApplyResult {
  /** Something was saved. */
  changed: boolean
  /** The destination's Classic Arena rules; after a failure only when they were among what was saved. */
  policy: ClassicArenaPolicy | null
  results: CopyWriteResult[]
  /** Why not all was saved. The same token then saves the rest. */
  error?: string
}
