import type { ReactNode } from 'react'
import type { ArenaDraft, ArenaOpponentList, ArenaSquads, SnapshotState } from '../../shared/snapshot/snapshot.ts'
import { DataTable } from '../pieces/data-table.tsx'
import { FactList } from '../pieces/entry.tsx'
import { EmptyFamilyNote, Note } from '../pieces/message.tsx'
import { formatCount } from '../words/figures.ts'
import { Family, FamilyError } from './family.tsx'

/** What the arenas’ screens showed */
export function ArenaFamilies({ Arena: arena, Status }: Pick<SnapshotState, 'Arena' | 'Status'>) {
  if (!arena)
    return (
      <Family title="Arena families" state="idle" status="not read">
        <EmptyFamilyNote>
          no arena legs in this snapshot (status "{Status}" keeps the families null fail closed)
        </EmptyFamilyNote>
      </Family>
    )
  const { Classic, Tag, Squads, Draft, Finish } = arena
  return (
    <>
      <Opponents title="Classic Arena" list={Classic} error={arena.ClassicError} />
      <Opponents title="Tag Arena" list={Tag} error={arena.TagError} />
      <Occasional title="Tag squads" error={arena.SquadsError} rest="the squads selection dialog is not open">
        {Squads && <SquadLines {...Squads} />}
      </Occasional>
      <Occasional title="Live draft" error={arena.DraftError} rest="no draft is active">
        {Draft && <DraftFacts draft={Draft} />}
      </Occasional>
      <Occasional title="Battle finish" error={arena.FinishError} rest="no finish screen is visible">
        {Finish && (
          <FactList
            items={[
              { label: 'Screen', value: Finish.Screen },
              { label: 'Result type', value: Finish.ResultType },
              { label: 'Finish cause', value: Finish.FinishCause },
            ]}
          />
        )}
      </Occasional>
    </>
  )
}

interface OccasionalProps {
  title: string
  error: string | null
  /** Why it is usually not there */
  rest: string
  children: ReactNode
}

/** A screen that is mostly closed, which is no fault */
function Occasional({ title, error, rest, children }: OccasionalProps) {
  const absence = error ? 'not read' : 'not displayed'
  return (
    <Family title={title} state={children ? 'done' : 'idle'} status={children ? 'read' : absence}>
      {children || (error && <FamilyError sentence={error} />) || (
        <EmptyFamilyNote>not displayed — {rest} (normal state)</EmptyFamilyNote>
      )}
    </Family>
  )
}

interface OpponentsProps {
  title: string
  list: ArenaOpponentList | null
  error: string | null
}

function Opponents({ title, list, error }: OpponentsProps) {
  if (!list)
    return (
      <Family title={title} state="failed" status="not read">
        <FamilyError sentence={error ?? `${title} dialog state is not resolvable in this snapshot.`} />
      </Family>
    )
  const { Opponents: opponents, FreeRefresh } = list
  const refresh = FreeRefresh === null ? 'unknown' : FreeRefresh ? 'available' : 'unavailable'
  return (
    <Family title={title} state="done" status={`${opponents.length} opponents`}>
      <DataTable
        label={`${title} opponents`}
        rows={opponents}
        keyOf={opponent => opponent.Index}
        empty="no opponents read"
        columns={[
          { heading: '#', cell: opponent => opponent.Index },
          { heading: 'Name', cell: opponent => opponent.Name },
          { heading: 'Power', cell: opponent => formatCount(opponent.TeamPower), figures: true },
          { heading: 'Points', cell: opponent => formatCount(opponent.Points), figures: true },
          { heading: 'Teams power', cell: opponent => formatCount(opponent.TeamsPower), figures: true },
          { heading: 'Power shown', cell: opponent => opponent.PowerShown ?? '—' },
          { heading: 'Clan', cell: opponent => opponent.Clan ?? '—' },
        ]}
      />
      <Note>
        {opponents.length} opponents · free refresh: {refresh}
      </Note>
    </Family>
  )
}

function SquadLines({ Squads, SlotsOffset }: ArenaSquads) {
  return (
    <>
      {Squads.length === 0 && <p>no squads read</p>}
      {Squads.map((squad, slot) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a squad is its slot
        <p key={slot} className="mono">
          slot {slot}: {squad.join(', ') || 'empty'}
        </p>
      ))}
      <Note>slots offset {SlotsOffset}</Note>
    </>
  )
}

function DraftFacts({ draft }: { draft: ArenaDraft }) {
  return (
    <FactList
      items={[
        { label: 'Phase', value: draft.Phase },
        { label: 'Turn', value: draft.OurTurn ? 'our pick/ban turn' : 'enemy turn' },
        { label: 'Started by', value: draft.WeStarted ? 'us' : 'enemy' },
        { label: 'Enemy team ids', value: draft.EnemyTypeIds.join(', ') || '—', mono: true },
        { label: 'Our team ids', value: draft.OurTypeIds.join(', ') || '—', mono: true },
        { label: 'Enemy ban slot', value: draft.EnemyBannedSlot },
        { label: 'Our ban slot', value: draft.OurBannedSlot },
        { label: 'Proposed enemy ban', value: draft.ProposedEnemyBan },
        { label: 'Enemy leader slot', value: draft.EnemyLeaderSlot },
        { label: 'Our leader slot', value: draft.OurLeaderSlot },
      ]}
    />
  )
}
