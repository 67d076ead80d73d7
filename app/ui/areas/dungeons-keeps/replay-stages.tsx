import { useState } from 'react'
import { type DungeonStage, dungeonStages, HARD, NORMAL } from '../../../shared/settings/dungeon-replay.ts'
import { Actions, Button } from '../../pieces/button.tsx'
import { NumberField } from '../../pieces/number-field.tsx'
import { RemoveButton } from '../../pieces/remove-button.tsx'
import { ReorderableList } from '../../pieces/reorder/reorderable-list.tsx'
import { Section } from '../../pieces/section.tsx'
import { Select } from '../../pieces/select.tsx'
import { Silhouette, type SilhouetteName } from '../../pieces/silhouette.tsx'
import { DUNGEONS, dungeonName } from '../../words/dungeons.ts'
import type { DungeonFormProps } from './dungeon-replays.tsx'

const SHAPES: Record<number, SilhouetteName> = {
  206: 'dragon',
  207: 'ice-golem',
  208: 'fire-knight',
  209: 'spider',
  216: 'sand-devil',
  217: 'shogun',
}

/** The cleared stages that are repeated, in their order. */
export function ReplayStages({ form: { stages }, edit }: DungeonFormProps) {
  const change = (changed: DungeonStage) =>
    edit({ stages: stages.map(stage => (stage.regionId === changed.regionId ? changed : stage)) })
  return (
    <Section title="Replay stages">
      <p>
        Enable Dungeons & keeps in Run order to replay cleared stages. Each replay is one 1× battle with Auto Climb off.
      </p>
      {stages.length > 0 && (
        <ReorderableList
          className="dungeon-order"
          label="Dungeon replay order"
          order={stages.map(({ regionId }) => regionId)}
          writable
          name={dungeonName}
          onChange={order =>
            edit({ stages: order.flatMap(id => stages.find(({ regionId }) => regionId === id) ?? []) })
          }
        >
          {(regionId, _, moving) => {
            const stage = stages.find(stage => stage.regionId === regionId)
            return (
              stage && (
                <>
                  <Silhouette name={SHAPES[regionId] ?? 'dragon'} lit />
                  <h4 className="list-name">{dungeonName(regionId)}</h4>
                  <StageChoice stage={stage} disabled={moving} onChange={change} />
                  <RemoveButton
                    label={`Remove ${dungeonName(regionId)}`}
                    disabled={moving}
                    onRemove={() => edit({ stages: stages.filter(other => other !== stage) })}
                  />
                </>
              )
            )
          }}
        </ReorderableList>
      )}
      <AddDungeon
        listed={stages.map(({ regionId }) => regionId)}
        onAdd={regionId => {
          const stageNumber = dungeonStages(regionId, HARD) ? 20 : 15
          edit({ stages: [...stages, { regionId, difficultyId: NORMAL, stageNumber }] })
        }}
      />
    </Section>
  )
}

interface StageChoiceProps {
  stage: DungeonStage
  disabled: boolean
  onChange: (stage: DungeonStage) => void
}

function StageChoice({ stage, disabled, onChange }: StageChoiceProps) {
  const { regionId, difficultyId, stageNumber } = stage
  const name = dungeonName(regionId)
  const hasHard = dungeonStages(regionId, HARD) > 0
  return (
    <>
      <Select
        aria-label="Difficulty"
        title={name}
        value={difficultyId}
        disabled={disabled}
        options={[{ value: NORMAL, label: 'Normal' }, ...(hasHard ? [{ value: HARD, label: 'Hard' }] : [])]}
        onChange={chosen => {
          const difficultyId = chosen === HARD ? HARD : NORMAL
          onChange({
            ...stage,
            difficultyId,
            stageNumber: Math.min(stageNumber, dungeonStages(regionId, difficultyId)),
          })
        }}
      />
      <NumberField
        aria-label="Stage"
        title={name}
        required
        min={1}
        max={dungeonStages(regionId, difficultyId)}
        disabled={disabled}
        value={stageNumber}
        onChange={stageNumber => onChange({ ...stage, stageNumber })}
      />
    </>
  )
}

interface AddDungeonProps {
  listed: number[]
  onAdd: (regionId: number) => void
}

function AddDungeon({ listed, onAdd }: AddDungeonProps) {
  const [chosen, setChosen] = useState(0)
  const free = DUNGEONS.filter(({ regionId }) => !listed.includes(regionId))
  const shown = free.find(({ regionId }) => regionId === chosen) ?? free[0]
  if (!shown) return null
  return (
    <Actions>
      <Select
        aria-label="Dungeon"
        value={shown.regionId}
        options={free.map(({ regionId, name }) => ({ value: regionId, label: name }))}
        onChange={setChosen}
      />
      <Button onClick={() => onAdd(shown.regionId)}>Add dungeon</Button>
    </Actions>
  )
}
