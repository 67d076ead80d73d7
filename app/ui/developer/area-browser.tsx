import './area-browser.css'
import { useState } from 'react'
import type { RunOrderArea } from '../../shared/run-order.ts'
import { AreaEditorHost } from '../areas/area-editor-host.tsx'
import type { AreaPanelProps } from '../navigation/panel-props.ts'
import { Button, LinkButton } from '../pieces/button.tsx'
import { Segmented } from '../pieces/choice.tsx'
import { Select } from '../pieces/select.tsx'

const groupOf: Record<RunOrderArea, string> = {
  'Demon Lord': 'Demon Lord keys',
  'Classic Arena': 'Arena',
  'Live Arena': 'Arena',
  'Tag Team Arena': 'Arena',
  'Iron Twins': 'Dungeons',
  'Dungeons & keeps': 'Dungeons',
  'Doom Tower': 'Tower & regions',
  'Grim Forest': 'Tower & regions',
  'Cursed City (Sintranos)': 'Tower & regions',
  'Faction Wars': 'Faction Wars',
  Forge: 'Forge',
  'Daily quests': 'Quests',
  'Campaign quest': 'Quests',
}

const areaGroups = Object.groupBy(Object.keys(groupOf) as RunOrderArea[], area => groupOf[area])
const groupOptions = Object.keys(areaGroups).map(name => ({ value: name, label: name }))

/** Every area editor, whatever the Run order offers. */
export function AreaBrowser(panel: AreaPanelProps) {
  const { go } = panel
  const [group, setGroup] = useState('Demon Lord keys')
  const [area, setArea] = useState<RunOrderArea>('Demon Lord')
  const areas = areaGroups[group] ?? []

  function chooseGroup(name: string) {
    setGroup(name)
    setArea(areaGroups[name]?.[0] ?? area)
  }

  return (
    <div className="area-browser">
      <nav aria-label="Area groups">
        <Segmented label="Area group" value={group} options={groupOptions} onChange={chooseGroup} />
      </nav>
      <div>
        <h2>{group}</h2>
        {group !== 'Demon Lord keys' && (
          <Select
            aria-label="Area"
            value={area}
            options={areas.map(name => ({ value: name, label: name }))}
            onChange={setArea}
          />
        )}
        <Button kind="quiet" onClick={() => go({ to: 'view', view: 'run' })}>
          Back to Run order
        </Button>
      </div>
      <AreaEditorHost key={area} {...panel} area={area} />
      <p>
        <LinkButton onClick={() => go({ to: 'view', view: 'actions-log' })}>Latest outcome & evidence</LinkButton>
      </p>
    </div>
  )
}
