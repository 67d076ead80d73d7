import type { ActionRun } from '../../shared/action-runs.ts'
import { resource } from '../../shared/resources.ts'
import { accountOf, resourceAmount } from '../../shared/snapshot/reading.ts'
import { cursedCity, grimForest, useAreaStatus } from '../feeds/area-status.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import { Report } from '../pieces/entry.tsx'
import { Section } from '../pieces/section.tsx'
import { formatCount } from '../words/figures.ts'
import { availabilityText, difficultyProgressText, doomTowerClearedSummary } from './area-progress.ts'
import type { UsedToday } from './key-stocks.ts'

interface OverviewProgressProps {
  client: Client
  runs: ActionRun[]
  usedToday: UsedToday
  visible: boolean
}

/** How far the account has come in the areas that last longer than a day */
export function OverviewProgress({ client, runs, usedToday, visible }: OverviewProgressProps) {
  const account = accountOf(client.result)
  const identity = visible ? client.identity : null
  const { status: city } = useAreaStatus(cursedCity, identity, runs)
  const { status: forest } = useAreaStatus(grimForest, identity, runs)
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
