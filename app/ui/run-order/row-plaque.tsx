import type { ActionRun } from '../../shared/action-runs.ts'
import type { AccountIdentity } from '../../shared/observation.ts'
import { HARD, NORMAL } from '../../shared/settings/difficulty.ts'
import { grimForest, useAreaStatus } from '../feeds/area-status.ts'
import { Icon } from '../look/icon.tsx'
import { CrownSockets } from '../pieces/crown-sockets.tsx'
import { Pips } from '../pieces/measure.tsx'
import { formatCount } from '../words/figures.ts'
import type { Stock } from './area-stocks.ts'
import type { QuestTasks } from './quest-tasks.ts'

/** What the area is paid with */
export function StockPlaque({ stocks }: { stocks: Stock[] }) {
  return stocks.map(({ title, icon, word, amount, full, used }) => (
    <span key={title.split(':')[0]} className="stock" data-word={word} title={title}>
      <b aria-hidden="true">{formatCount(amount)}</b>
      <Icon name={icon} />
      {word && (
        <span className="long" aria-hidden="true">
          {word}
        </span>
      )}
      <Pips full={full} used={used} />
      <span className="spoken">{title}</span>
    </span>
  ))
}

/** The day’s fortress, in the colour of its affinity */
export function AffinityPlaque({ affinity }: { affinity: string }) {
  return (
    <span className="affinity" data-affinity={affinity} title={`${affinity} · Stage 15`}>
      {affinity} <span className="long">· Stage</span> 15
    </span>
  )
}

/** The four tasks that the routine does for the Daily quests */
export function DailyQuestQuickView({ tasks, done }: QuestTasks) {
  const all = tasks.length
  return (
    <>
      <span className="stock" title={done === null ? 'Daily quests: Not read' : `${done} of ${all} tasks completed`}>
        <b>{done === null ? '—' : `${done}/${all}`}</b>
      </span>
      <ul className="quest-tasks">
        {tasks.map(({ label, icon, state }) => (
          <li key={label} title={label} data-task={state}>
            <Icon name={icon} />
            <span className="spoken">
              {label}: {state}
            </span>
          </li>
        ))}
      </ul>
    </>
  )
}

interface GrimForestCrownsProps {
  identity: AccountIdentity | null
  runs: ActionRun[]
}

export function GrimForestCrownsPlaque({ identity, runs }: GrimForestCrownsProps) {
  const { status } = useAreaStatus(grimForest, identity, runs)
  const crowns = (difficultyId: number) =>
    status?.difficulties.find(difficulty => difficulty.difficultyId === difficultyId)?.grimCrowns ?? null
  return (
    <>
      <CrownSockets label="Hard" count={crowns(HARD)} />
      <CrownSockets label="Normal" count={crowns(NORMAL)} />
    </>
  )
}
