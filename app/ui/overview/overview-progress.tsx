import type { ActionRun } from '../../shared/action-runs.ts'
import { resource } from '../../shared/resources.ts'
import { resourceAmount } from '../../shared/snapshot/reading.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { selectedAccountKey } from '../feeds/account-identity.ts'
import { type AreaStatus, cursedCity, grimForest, useAreaStatus } from '../feeds/area-status.ts'
import { useLast } from '../feeds/keyed.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import { Report } from '../pieces/entry.tsx'
import { Section } from '../pieces/section.tsx'
import { formatCount } from '../words/figures.ts'
import { availabilityText, difficultyProgressText, doomTowerClearedSummary } from './area-progress.ts'
import type { UsedToday } from './key-stocks.ts'

interface OverviewProgressProps {
  client: Client
  snapshot: SnapshotEnvelope | null
  runs: ActionRun[]
  usedToday: UsedToday
  visible: boolean
}

/** How far the account has come in the areas that last longer than a day */
export function OverviewProgress(props: OverviewProgressProps) {
  const { snapshot, usedToday } = props
  const account = snapshot?.state.Account
  const city = useStatusWhileVisible(cursedCity, props)
  const forest = useStatusWhileVisible(grimForest, props)
  const owned = (type: number) => resourceAmount(account, type)
  const keysText = (type: number) => {
    const used = usedToday[type]
    const usage = used === undefined ? 'usage not read' : `${formatCount(used)} used today`
    return `${availabilityText(owned(type))} · ${usage}`
  }
  const cityProgress = difficultyProgressText('Stages cleared', difficulty => {
    const found = city?.difficulties.find(row => row.difficulty === difficulty)
    return found ? { done: found.cleared, total: found.total } : null
  })
  const forestProgress = difficultyProgressText('Slots completed', difficulty => {
    const found = forest?.difficulties.find(row => row.difficultyId === difficulty)
    return found ? { done: found.completedSlots, total: found.totalSlots } : null
  })
  return (
    <Section id="overview-area-progress" title="Area progress" foldable>
      <ul>
        <Report
          icon="key-city"
          name="Sintranos"
          details={[`Keys ${availabilityText(city?.keys ?? owned(resource.cursedCityKey))}`]}
        >
          {cityProgress}
        </Report>
        <Report
          icon="key-tower"
          name="Doom Tower"
          details={[
            `Gold keys ${keysText(resource.doomTowerGoldKey)}`,
            `Silver keys ${keysText(resource.doomTowerSilverKey)}`,
          ]}
        >
          {doomTowerClearedSummary(account?.DoomTower)}
        </Report>
        <Report
          icon="mist"
          name="Grim Forest"
          details={[`Distorted Energy ${availabilityText(forest?.distortedEnergy ?? owned(resource.distortedEnergy))}`]}
        >
          {forestProgress}
        </Report>
      </ul>
    </Section>
  )
}

/** Whoever comes back from an editor finds the last status, until a new one has been read. */
function useStatusWhileVisible<Status>(
  area: AreaStatus<Status>,
  { client, runs, visible }: OverviewProgressProps,
): Status | null {
  const { status, error } = useAreaStatus(area, visible ? client.identity : null, runs)
  const last = useLast(status, selectedAccountKey(client))
  return error === null ? last : null
}
