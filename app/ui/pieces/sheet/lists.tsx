import { useState } from 'react'
import { Badge } from '../badge.tsx'
import { ChampionOrder } from '../champion-order.tsx'
import { Segmented } from '../choice.tsx'
import { DataTable } from '../data-table.tsx'
import { PickList, PickRow } from '../pick-list.tsx'
import { Portrait } from '../portrait.tsx'
import { ReorderableList } from '../reorder/reorderable-list.tsx'
import type { ReorderOutcome } from '../reorder/use-reorderable-list.ts'
import { Section } from '../section.tsx'
import { StateLabel } from '../state.tsx'

export function Lists() {
  return (
    <div className="row">
      <SavedOrder />
      <Fights />
      <Champions />
      <Bosses />
    </div>
  )
}

/** A list whose owner needs a moment to save. */
function SavedOrder() {
  const [order, setOrder] = useState(['Tavern', 'Artifacts', 'Shards', 'Campaign', 'Forge'])
  const [answer, setAnswer] = useState('saved')

  async function save(next: string[]): Promise<ReorderOutcome<string>> {
    await new Promise(resolve => setTimeout(resolve, 1000))
    if (answer === 'saved') setOrder(next)
    return answer === 'saved' ? next : answer === 'refused' ? false : null
  }

  return (
    <div className="pane-body">
      <Section title="Saved order">
        <ReorderableList label="Saved order" order={order} writable name={String} onChange={save}>
          {name => <span className="list-name">{name}</span>}
        </ReorderableList>
        <Segmented
          label="The next save is"
          value={answer}
          onChange={setAnswer}
          options={['saved', 'refused', 'cancelled'].map(value => ({ value, label: value }))}
        />
      </Section>
    </div>
  )
}

const FIGHTS = Array.from({ length: 24 }, (_, index) => ({
  id: index,
  result: index % 5 === 3 ? 'loss' : 'win',
  opponent: ['Morrow · Ashen Vow', 'Thorn', 'Garrick · Old Guard', 'Isolde'][index % 4] as string,
  power: `${(84 + index * 1.37).toFixed(2)}K`,
  finished: `14:${String(59 - index).padStart(2, '0')}:08`,
}))

function Fights() {
  return (
    <div className="pane-body">
      <DataTable
        label="Classic Arena latest 24 fights, scroll for older fights"
        caption="19 wins · 5 losses / 0 draws · 0 pending or unknown · 24 recorded"
        rows={FIGHTS}
        keyOf={({ id }) => id}
        columns={[
          {
            heading: 'Result',
            cell: ({ result }) => <StateLabel state={result === 'win' ? 'done' : 'missed'}>{result}</StateLabel>,
          },
          { heading: 'Opponent', cell: ({ opponent }) => opponent },
          { heading: 'Power', cell: ({ power }) => power, figures: true },
          { heading: 'Finished', cell: ({ finished }) => finished, figures: true },
        ]}
      />
    </div>
  )
}

const CHAMPIONS = [
  'Arbiter',
  'Bad-el-Kazar',
  'Duchess Lilitu',
  'Kael',
  'Krisk the Ageless',
  'Siphi the Lost Bride',
  'Trunda',
]

function Champions() {
  const [avoided, setAvoided] = useState(['Arbiter'])
  return (
    <div className="pane-body">
      <Section title="Legendary & Mythical champions">
        <PickList
          label="Available champions"
          filterLabel="Filter legendary and mythical champions"
          items={CHAMPIONS}
          textOf={String}
          keyOf={String}
          empty="No Legendary or Mythical champion data available."
          noMatch="No champion matches the filter."
        >
          {name => (
            <PickRow
              picked={avoided.includes(name)}
              aside={<Badge>Legendary</Badge>}
              onPick={() =>
                setAvoided(avoided.includes(name) ? avoided.filter(other => other !== name) : [...avoided, name])
              }
            >
              {name}
            </PickRow>
          )}
        </PickList>
      </Section>
    </div>
  )
}

const BOSSES: Record<number, { name: string; grade: number; note: string; off?: boolean }> = {
  22600: { name: 'Sorath', grade: 5, note: 'Hard · floor 90 · Current target' },
  22590: { name: 'Rathalos', grade: 6, note: 'Hard · floor 80' },
  22500: { name: 'Miscreated Monster', grade: 4, note: 'Outside this rotation', off: true },
}
const bossOf = (typeId: number) => BOSSES[typeId] ?? { name: '', grade: 1, note: '' }

function Bosses() {
  const [order, setOrder] = useState(Object.keys(BOSSES).map(Number).reverse())
  return (
    <div className="pane-body">
      <Section title="Champions in order">
        <ChampionOrder
          label="Champions in order"
          order={order}
          writable
          nameOf={typeId => bossOf(typeId).name}
          portraitOf={typeId => <Portrait typeId={typeId} grade={bossOf(typeId).grade} />}
          noteOf={bossOf}
          removeLabel={name => `Remove ${name}`}
          onChange={setOrder}
        />
      </Section>
    </div>
  )
}
