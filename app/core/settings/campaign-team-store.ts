import { readFileSync, rmSync } from 'node:fs'
import { messageOf } from '../../shared/message-of.ts'
import { type CampaignTeam, campaignTeam } from '../../shared/settings/campaign-team.ts'
import { anything, fits, oneOf, record } from '../../shared/shape.ts'
import { writePatiently } from '../files/durable-file.ts'
import type { ParsedFile } from '../files/file-cache.ts'
import { AccountFiles, isAccountId } from './account-files.ts'

const VERSION = 1

/** The team of an account's Campaign run. An account without a file uses the team that the game has. */
export class CampaignTeamStore {
  readonly #files: AccountFiles<CampaignTeam>

  constructor(root: string) {
    this.#files = new AccountFiles(root, '.json', (path, accountId) => () => teamIn(path, accountId))
  }

  file(accountId: number): string {
    return this.#fileOf(accountId).path
  }

  settings(accountId: number): CampaignTeam | null {
    const file = this.#fileOf(accountId)
    try {
      return file.read() ?? null
    } catch (error) {
      const sentence = `Saved Campaign team for account ${accountId} is unreadable (${messageOf(error)}).`
      throw new Error(`CAMPAIGN_TEAM_UNAVAILABLE: ${sentence}`, { cause: error })
    }
  }

  /** For callers that have checked the champions against a fresh roster of the account. */
  save(accountId: number, heroIds: unknown): CampaignTeam {
    const file = this.file(accountId)
    const team = validTeam(heroIds)
    writePatiently(file, JSON.stringify({ version: VERSION, accountId, heroIds: team }))
    return team
  }

  clear(accountId: number): null {
    rmSync(this.file(accountId), { force: true })
    return null
  }

  /** Why the saved team cannot be used; null when it can, and when there is none. */
  holdReason(accountId: number): string | null {
    try {
      this.settings(accountId)
      return null
    } catch (error) {
      return messageOf(error)
    }
  }

  #fileOf(accountId: number): ParsedFile<CampaignTeam> {
    if (!isAccountId(accountId)) throw new Error('Invalid Campaign team account ID.')
    return this.#files.of(accountId)
  }
}

function teamIn(path: string, accountId: number): CampaignTeam {
  const stored: unknown = JSON.parse(readFileSync(path, 'utf8'))
  const file = record({ version: oneOf(VERSION), accountId: oneOf(accountId), heroIds: anything })
  if (!fits(file, stored)) throw new Error('Stored account ID, version or record shape is invalid.')
  return validTeam(stored.heroIds)
}

function validTeam(heroIds: unknown): CampaignTeam {
  if (fits(campaignTeam, heroIds)) return [...heroIds]
  throw new Error('A Campaign team requires four distinct positive champion instance IDs in slot order.')
}
