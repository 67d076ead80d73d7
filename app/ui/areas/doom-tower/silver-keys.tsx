import { MAX_SILVER_TARGETS } from '../../../shared/settings/doom-tower.ts'
import { ChampionOrder } from '../../pieces/champion-order.tsx'
import { Field } from '../../pieces/field.tsx'
import { EmptyFamilyNote } from '../../pieces/message.tsx'
import { Hint } from '../../pieces/popover.tsx'
import { Portrait } from '../../pieces/portrait.tsx'
import { Section } from '../../pieces/section.tsx'
import { Select } from '../../pieces/select.tsx'
import { Switch } from '../../pieces/switch.tsx'
import { formatCount } from '../../words/figures.ts'
import type { TowerTabProps } from './doom-tower-editor.tsx'
import { describeTarget } from './tower-plan.ts'

const SECRET_ROOM_RULES =
  'DT-06: on a UTC day whose advanced daily quest awards exactly 5 silver keys (resource 701), the routine tries one unlocked, uncleared secret room before any boss silver set — Hard chambers first, then Normal (both award the same silver keys). A room defeated twice is skipped for 48 hours or until the bot restarts. One confirmed clear (or a defeat stop) ends the day’s room attempt and the enabled boss-repeat policy continues. The start refuses unless the chamber’s entry price is exactly one silver key; the observed key change reconciles the attempt.'

/** Which bosses silver keys repeat, and whether they open secret rooms. */
export function SilverKeys({ policy, edit, isReady, tower, plan, champions }: TowerTabProps) {
  const { silverEnabled, secretRoomsEnabled } = policy
  const targets = (isReady && policy.silverTargets) || []
  const addable = plan?.bosses.filter(({ typeId }) => !targets.includes(typeId)) ?? []
  const setTargets = (order: number[]) => edit({ silverTargets: order.length > 0 ? order : null })

  function noteOf(typeId: number) {
    const current = silverEnabled && plan?.receiver?.typeId === typeId
    const place = describeTarget(plan, typeId)
    return {
      note: current ? `${place} · Current target` : place,
      current,
      off: !plan?.bosses.some(boss => boss.typeId === typeId && boss.floor),
    }
  }

  return (
    <>
      <Section title="Doom Tower silver farming">
        <Field
          label="Silver Key Boss Farming"
          note={
            <>
              Farms the first eligible boss in your list.
              <Hint label="Silver-key boss farming details" title="Silver-key boss farming rules">
                <p>
                  Silver-key boss farming repeats cleared Hard bosses for bonus resources. Choose up to three boss types
                  in priority order. The first eligible boss gets all available keys, using its highest cleared,
                  unlocked floor in the current rotation. If a target is unavailable, the bot checks the next boss on
                  your list.
                </p>
                <p>
                  Repeats cost one silver key times the battle multiplier. The bot runs 2× Super Raids using available
                  keys, with no daily spending cap or reservation. The shared account balance resets to{' '}
                  {formatCount(tower?.StartSilverKeys ?? null)} silver keys each day, with no carryover.
                </p>
                <p>Saving these settings spends no keys, authorizes no purchases, and starts no battles.</p>
              </Hint>
            </>
          }
        >
          <Switch
            aria-label="Enable silver-key boss farming"
            checked={isReady ? silverEnabled : null}
            disabled={!isReady}
            onChange={silverEnabled => edit({ silverEnabled })}
          />
        </Field>
        {targets.length > 0 ? (
          <ChampionOrder
            label="Silver-key target priority"
            order={targets}
            writable={isReady}
            nameOf={champions.nameOf}
            portraitOf={typeId => <Portrait typeId={typeId} grade={champions.gradeOf(typeId)} />}
            noteOf={noteOf}
            removeLabel={name => `Remove ${name}`}
            onChange={setTargets}
          />
        ) : (
          isReady && <EmptyFamilyNote>No silver-key target configured.</EmptyFamilyNote>
        )}
        <Field label="Add target">
          <Select
            value={0}
            disabled={!isReady || targets.length >= MAX_SILVER_TARGETS || addable.length === 0}
            options={[
              { value: 0, label: invitation(targets.length, plan?.bosses.length ?? 0, addable.length), disabled: true },
              ...addable.map(({ typeId, floor }) => ({
                value: typeId,
                label: `${champions.nameOf(typeId)} · ${floor ? `Hard floor ${floor.Floor} ready` : 'No Hard repeat ready'}`,
              })),
            ]}
            onChange={typeId => setTargets([...targets, typeId])}
          />
        </Field>
      </Section>
      <Section title="Doom Tower secret rooms">
        <Field
          label="Secret Rooms"
          note={
            <>
              Runs before boss repeats on +5-key quest days.
              <Hint label="Secret room details" title="Secret room rules">
                <p>{SECRET_ROOM_RULES}</p>
              </Hint>
            </>
          }
        >
          <Switch
            aria-label="Enable Doom Tower secret rooms"
            checked={isReady ? secretRoomsEnabled : null}
            disabled={!isReady}
            onChange={secretRoomsEnabled => edit({ secretRoomsEnabled })}
          />
        </Field>
      </Section>
    </>
  )
}

function invitation(targets: number, bosses: number, addable: number): string {
  if (targets >= MAX_SILVER_TARGETS) return 'Maximum of three targets'
  if (bosses === 0) return 'Rotation bosses unavailable'
  return addable === 0 ? 'All rotation bosses added' : 'Pick a boss…'
}
