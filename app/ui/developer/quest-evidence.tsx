import type { QuestRow, QuestsReading } from '../../shared/snapshot/snapshot.ts'
import { type Column, DataTable } from '../pieces/data-table.tsx'
import { Note } from '../pieces/message.tsx'
import {
  describeQuestCategory,
  describeQuestObjective,
  objectiveCompletionLabel,
  questStateLabel,
} from '../words/quest-words.ts'
import { Family, FamilyError } from './family.tsx'

const COLUMNS: Column<QuestRow>[] = [
  { heading: 'Quest id', cell: quest => quest.QuestId },
  { heading: 'Prototype', cell: quest => <span className="mono">{quest.PrototypeId}</span> },
  { heading: 'Category', cell: describeQuestCategory },
  { heading: 'State', cell: quest => questStateLabel(quest.StateId) },
  { heading: 'Claimed', cell: quest => (quest.PrizeGiven ? 'claimed' : 'unclaimed') },
  { heading: 'Deadline (UTC)', cell: quest => <span className="mono">{quest.TimeDeadlineUtc ?? '—'}</span> },
  { heading: 'Completed (UTC)', cell: quest => <span className="mono">{quest.TimeCompletedUtc ?? '—'}</span> },
  { heading: 'Objective', cell: ({ Objectives }) => <ObjectiveLines objectives={Objectives} /> },
]

interface QuestEvidenceProps {
  questsError: string | null
  quests: QuestsReading | null
}

/** The quests as they were read, with nothing guessed */
export function QuestEvidence({ questsError, quests }: QuestEvidenceProps) {
  if (!quests)
    return (
      <Family title="Quest evidence" state="failed" status="not read">
        <FamilyError sentence={questsError ?? 'Quest state is not resolvable in this snapshot.'} />
      </Family>
    )
  const { Quests: rows, TotalCount } = quests
  const count = `${rows.length} of ${TotalCount} opened quest states`
  const cut = TotalCount - rows.length
  return (
    <Family title="Quest evidence" state="done" status={count}>
      <DataTable
        label="Opened quest states"
        columns={COLUMNS}
        rows={rows}
        keyOf={quest => quest.QuestId}
        empty="no opened quest states read"
      />
      <Note>
        {count} · category and objective facts come from the client's prototype cache and completion rows (enum
        constants and raw counts, no localized text, no invented ratios). Quests with no prototype-cache entry show an
        unknown category; unmapped objective classes show an explicit unknown instead of a guessed objective. Account
        resources, including daily keys, are available in Run order; missing balances stay unknown. Claim state is a
        read fact; no reward has been collected.
        {cut > 0 && ` The read is capped at 256 rows; ${cut} further rows are truncated, not absent.`}
      </Note>
    </Family>
  )
}

function ObjectiveLines({ objectives }: { objectives: QuestRow['Objectives'] }) {
  if (objectives.length === 0) return <small>none read</small>
  return objectives.map((objective, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: two objectives of a quest can read alike
    <p key={index} className="mono">
      {describeQuestObjective(objective)} · completion {objectiveCompletionLabel(objective.CompletionStateId)}
    </p>
  ))
}
