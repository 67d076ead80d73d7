import { CardMeasure } from '../pieces/account-card.tsx'
import { IconButton } from '../pieces/button.tsx'
import { Popover } from '../pieces/popover.tsx'
import { type QuestProgress, questCauseText } from '../words/quest-progress.ts'
import type { FleetCardSummary } from './card-summary.ts'

interface CardQuestsProps {
  summary: FleetCardSummary
  tabIndex: number | undefined
}

export function CardQuests({ summary, tabIndex }: CardQuestsProps) {
  const { pid, dailyProgress, advancedProgress } = summary
  const cause = questCauseText(dailyProgress, advancedProgress)
  const id = `fleet-quests-${pid}`
  const label = 'Quest data unavailable'
  return (
    <>
      <QuestMeter progress={dailyProgress} />
      <QuestMeter progress={advancedProgress} />
      {cause && (
        <>
          <IconButton icon="down" label={label} tabIndex={tabIndex} popoverTarget={id} />
          <Popover id={id} label={label}>
            {cause}
          </Popover>
        </>
      )}
    </>
  )
}

function QuestMeter({ progress }: { progress: QuestProgress }) {
  const { label, completed, total, claimed, cause } = progress
  const title = cause ?? `${label}: ${completed}/${total} (${claimed} claimed)`
  return <CardMeasure label={label} done={completed} total={total} title={title} />
}
