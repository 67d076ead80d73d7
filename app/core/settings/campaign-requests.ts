import type { ChampionCatalog } from '../../shared/champions.ts'
import type { PlainHandlers } from '../../shared/requests.ts'
import { enrichRosterWithAuras } from './arena-champion.ts'
import type { CampaignTeamStore } from './campaign-team-store.ts'
import type { CampaignTeams } from './campaign-teams.ts'

interface CampaignRequestServices {
  store: CampaignTeamStore
  teams: CampaignTeams
  championCatalog: () => Promise<ChampionCatalog | null>
}

/** The window's requests about an account's champions and the team of its Campaign run. */
export function campaignRequests({ store, teams, championCatalog }: CampaignRequestServices) {
  return {
    async getRoster(identity) {
      const [{ roster }, catalog] = await Promise.all([teams.read(identity), championCatalog()])
      return enrichRosterWithAuras(roster, catalog?.auras)
    },
    getCampaignTeam: ({ accountId }) => store.settings(accountId),
    saveCampaignTeam: (identity, slots) => teams.save(identity, slots),
    clearCampaignTeam: ({ accountId }) => store.clear(accountId),
  } satisfies PlainHandlers
}
