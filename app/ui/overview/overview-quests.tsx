import { todaysAdvancedQuests } from '../../shared/quests/advanced-quests.ts'
import type { RoutineStatus } from '../../shared/routine.ts'
import type { RunOrderArea } from '../../shared/run-order.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { usePolicyGate } from '../feeds/policy-gate.ts'
import { useRoutineStatus } from '../feeds/routine-status.ts'
import type { Client } from '../feeds/workspace-mirror.ts'
import { Icon } from '../look/icon.tsx'
import type { Go } from '../navigation/place.ts'
import { LinkButton } from '../pieces/button.tsx'
import { Entry } from '../pieces/entry.tsx'
import { Track } from '../pieces/measure.tsx'
import { Section } from '../pieces/section.tsx'
import { type QuestProgress, questProgress } from '../words/quest-progress.ts'
import { questRowStatus } from '../words/quest-status.ts'
import { questBlocker } from './quest-blockers.ts'

interface OverviewQuestsProps {
  client: Client
  snapshot: SnapshotEnvelope | null
  visible: boolean
  now: number
  go: Go
}

export function OverviewQuests({ client, snapshot, visible, now, go }: OverviewQuestsProps) {
  const isOpen = usePolicyGate(client).length === 0
  const { status, error } = useRoutineStatus(visible && isOpen ? client.identity : null)
  const read: Client = snapshot ? { ...client, result: { ok: true, snapshot } } : client
  const advanced = questProgress('Advanced', read, now)
  const quests = snapshot?.state.Quests?.Quests ?? []
  const today = advanced.total === null ? [] : (todaysAdvancedQuests(quests, now) ?? [])
  return (
    <Section id="overview-quest-progress" title="Quests" foldable>
      <ul>
        <QuestEntry progress={questProgress('Daily', read, now)} />
        <QuestEntry progress={advanced} />
      </ul>
      {today.length > 0 && (
        <details className="requirements">
          <summary>
            <Icon name="right" className="fold-icon" />
            Advanced quest requirements
          </summary>
          <ul>
            {today.map(quest => (
              <Requirement key={quest.QuestId} quest={quest} routine={error === null ? status : null} go={go} />
            ))}
          </ul>
        </details>
      )}
    </Section>
  )
}

function QuestEntry({ progress }: { progress: QuestProgress }) {
  const { label, completed, total, cause } = progress
  return (
    <Entry name={label} title={cause ?? undefined} value={total === null ? null : `${completed} / ${total}`}>
      {total !== null && (
        <span className="wide">
          <Track label={`${label} quest completion`} value={completed} max={total} progress />
        </span>
      )}
    </Entry>
  )
}

interface RequirementProps {
  quest: Parameters<typeof questRowStatus>[0]
  routine: RoutineStatus | null
  go: Go
}

function Requirement({ quest, routine, go }: RequirementProps) {
  const row = questRowStatus(quest, routine?.advancedQuestAreas ?? null, routine?.policy?.dailyQuestsEnabled ?? null)
  const { name, area, status } = row
  const blocker = row.complete ? null : questBlocker(quest, row.supported, routine)
  return (
    <li>
      {name}
      <small>{blocker ? `${status} - ${blocker}` : status}</small>
      {area && <LinkButton onClick={event => openQuestArea(area, event.currentTarget, go)}>{area} settings</LinkButton>}
    </li>
  )
}

function openQuestArea(area: string, opener: HTMLElement, go: Go): void {
  const tab = area === 'Daily quests' ? 'advanced' : undefined
  if (area === 'Gear Selling') go({ to: 'workspace-settings', tab: 'gear-selling', opener })
  else go({ to: 'area', area: area as RunOrderArea, tab, opener })
}
