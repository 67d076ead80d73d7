import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import { messageOf } from '../../../shared/message-of.ts'
import type { AccountIdentity } from '../../../shared/observation.ts'
import type { AnnouncePolicySaved } from '../../../shared/requests.ts'
import type { ClassicArenaPolicy } from '../../../shared/settings/classic-arena.ts'
import {
  type CopyApplyResult,
  type CopyPreview,
  type CopyRequest,
  type CopyWriteResult,
  copyInclusions,
  copyScope,
} from '../../../shared/settings-copy.ts'
import { anything, fits, record } from '../../../shared/shape.ts'
import type { RosterReading } from '../../../shared/snapshot/roster.ts'
import { MINUTE_MS } from '../../../shared/time.ts'
import type { ClientBindings } from '../../observation/client-binding.ts'
import { type CampaignTeams, ROSTER_MARKS, type RosterTicket } from '../campaign-teams.ts'
import type { PatientRequests } from '../patient-requests.ts'
import type { SettingsStores } from '../stores.ts'
import { type Both, type CopySection, reviewCopy } from './copy-review.ts'

const TTL_MS = 5 * MINUTE_MS
const MAX_PREVIEWS = 64
const STALE = 'COPY_STALE: Account or policy changed. Refresh the preview before applying.'

interface ClassicArenaCopyOptions {
  stores: SettingsStores
  bindings: ClientBindings
  campaignTeams: CampaignTeams
  announce: AnnouncePolicySaved
  save: PatientRequests['save']
  now?: () => number
}

interface StoredPreview {
  /** Only the page that asked may apply it. */
  pageId: string
  identities: Both<AccountIdentity>
  /** Null when no champions are copied. */
  rosters: Both<RosterTicket> | null
  sections: CopySection[]
  blocked: boolean
  createdAt: number
}

/**
 * Copies settings of one observed account to another: first a preview of every value that would change, then exactly
 * that, unless something changed in between.
 */
export class ClassicArenaCopy {
  readonly #options: ClassicArenaCopyOptions
  readonly #now: () => number
  readonly #previews = new Map<string, StoredPreview>()

  constructor(options: ClassicArenaCopyOptions) {
    this.#options = options
    this.#now = options.now ?? Date.now
  }

  async previewFresh(pageId: string, source: unknown, destination: unknown, request?: unknown): Promise<CopyPreview> {
    const { stores, bindings, campaignTeams } = this.#options
    const wanted = validateCopyRequest(request)
    const rosters = wanted.include.assignments ? await campaignTeams.pair(source, destination) : null
    const identities: Both<AccountIdentity> = [bindings.admit(source).identity, bindings.admit(destination).identity]
    const accountIds: Both<number> = [identities[0].accountId, identities[1].accountId]
    if (accountIds[0] === accountIds[1]) throw new Error('Choose a different source account.')
    const { sections, skipped, warnings } = reviewCopy(stores, wanted, accountIds, rosters)
    const blocked = warnings.length > 0
    return {
      token: this.#keep({ pageId, identities, rosters, sections, blocked, createdAt: this.#now() }),
      scope: wanted.scope,
      destinationSaved: stores.classicArena.settings(accountIds[1]) !== null,
      rows: sections.flatMap(section => section.rows),
      warnings,
      skipped,
      blocked,
      changed: sections.some(isChange),
    }
  }

  async applyFresh(pageId: string, token: string, source: unknown, destination: unknown): Promise<CopyApplyResult> {
    const takesChampions = this.#find(pageId, token).rosters !== null
    const rosters = takesChampions ? await this.#options.campaignTeams.pair(source, destination) : null
    // What waits to be saved counts as a change, too.
    return this.#options.save(() => {
      const preview = this.#find(pageId, token)
      if (!this.#stillHolds(preview, [source, destination], rosters)) {
        this.#previews.delete(token)
        throw new Error(STALE)
      }
      return this.#apply(preview)
    })
  }

  #keep(preview: StoredPreview): string {
    this.#prune()
    const [oldest] = this.#previews.keys()
    if (oldest && this.#previews.size >= MAX_PREVIEWS) this.#previews.delete(oldest)
    const token = randomUUID()
    this.#previews.set(token, preview)
    return token
  }

  #find(pageId: string, token: string): StoredPreview {
    this.#prune()
    const preview = this.#previews.get(token)
    if (preview?.pageId !== pageId || preview.blocked) throw new Error(STALE)
    return preview
  }

  #prune(): void {
    const now = this.#now()
    for (const [token, { createdAt }] of this.#previews) if (now - createdAt >= TTL_MS) this.#previews.delete(token)
  }

  #stillHolds(preview: StoredPreview, requests: Both<unknown>, rosters: Both<RosterTicket> | null): boolean {
    const { identities, sections } = preview
    const [source, destination] = identities
    return (
      requests.every((request, side) => this.#admits(request, identities[side])) &&
      (preview.rosters ?? []).every((ticket, side) => this.#isSameRoster(ticket, rosters?.[side])) &&
      sections.every(({ expected, ...section }) => {
        const current = section.readDestination(destination.accountId)
        return (
          isDeepStrictEqual(section.readSource(source.accountId), section.source) &&
          expected.some(value => isDeepStrictEqual(value, current))
        )
      })
    )
  }

  #admits(request: unknown, identity: AccountIdentity | undefined): boolean {
    try {
      return isDeepStrictEqual(this.#options.bindings.admit(request).identity, identity)
    } catch {
      return false
    }
  }

  #isSameRoster({ binding, roster }: RosterTicket, now: RosterTicket | undefined): boolean {
    const isSameClient = this.#options.bindings.isCurrent(binding, ROSTER_MARKS)
    return isSameClient && now !== undefined && isDeepStrictEqual(copiedFrom(roster), copiedFrom(now.roster))
  }

  /**
   * Each area is a save of its own, and so has its own time when a virus scanner holds its file. All join the line at
   * once, so that no other comes in between. The first that fails is the last that is tried. What was saved before it
   * stays, and is not saved again.
   */
  async #apply({ sections, identities: [, { accountId }] }: StoredPreview): Promise<CopyApplyResult> {
    const { stores, announce, save } = this.#options
    const results: CopyWriteResult[] = []
    const left = sections.filter(one => isChange(one) && !one.applied)
    try {
      const saves = left.map((section, index) =>
        save(() => {
          if (results.length < index) return
          const result = saveSection(section, accountId)
          results.push(result)
          announce(accountId, section.announce, result.value)
        }),
      )
      await Promise.all(saves)
    } catch (error) {
      return stoppedBy(left[results.length] as CopySection, error, results)
    }
    return { changed: results.length > 0, policy: stores.classicArena.settings(accountId), results }
  }
}

/** What the copy goes by of each champion; levels, ranks and gear may change meanwhile. */
function copiedFrom({ Heroes }: RosterReading): Map<number, unknown> {
  return new Map(Heroes.map(({ Id, TypeId, InStorage, InBathhouse }) => [Id, { TypeId, InStorage, InBathhouse }]))
}

function validateCopyRequest(request: unknown): CopyRequest {
  if (request === undefined)
    return { scope: 'this-area', include: { order: false, switches: false, assignments: false } }
  if (!fits(record({ scope: copyScope, include: anything }), request)) throw new Error('Invalid copy request.')
  const { scope, include } = request
  if (!fits(copyInclusions, include)) throw new Error('Invalid copy inclusions.')
  if (include.assignments && scope !== 'all-areas')
    throw new Error(
      'COPY_ASSIGNMENTS_UNAVAILABLE: Campaign assignments require All areas. Classic Arena has no supported assignment owner.',
    )
  if (include.order && scope !== 'all-areas') throw new Error('Run order copying requires the All areas scope.')
  return { scope, include }
}

function isChange({ rows }: CopySection): boolean {
  return rows.some(row => row.changed)
}

function saveSection(section: CopySection, accountId: number): CopyWriteResult & { saved: true } {
  const { area, kind, announce: policy, next } = section
  // A store that has more to do than to write can fail when it has written.
  section.expected.push(next)
  const value = section.save(accountId, next)
  // The store works out some members anew.
  section.expected = [value]
  section.applied = true
  return { area, kind, policy, changed: true, saved: true, value }
}

function stoppedBy({ area, kind }: CopySection, cause: unknown, saved: CopyWriteResult[]): CopyApplyResult {
  const failed = { area, kind, changed: true, saved: false, error: messageOf(cause) } as const
  const rules = saved.find(result => result.kind === 'classic-arena')
  const remedy =
    'Areas saved before the failure kept their values; review nothing again — Apply retries only the remaining areas.'
  return {
    changed: saved.length > 0,
    policy: rules?.saved ? (rules.value as ClassicArenaPolicy) : null,
    results: [...saved, failed],
    error: `COPY_WRITE_FAILED: ${failed.area} settings were not saved (${failed.error}). ${remedy}`,
  }
}
