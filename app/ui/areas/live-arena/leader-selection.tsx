/*
 * Sets who leads the team when the live arena draft comes to that choice. The policy flag
 * autoSpeedAura decides which of two panels is drawn: a ranking of the tagged champions by speed
 * aura that can only be read, or an ordered list that the user edits. Both panels take the roster,
 * the tagged pool and the policy from the same draft and hold no copy of their own. Edits leave
 * through draft.change as functions that return only the changed fields, and show once the draft
 * comes back with the new policy.
 */
import { type CSSProperties, useMemo } from 'react'
import { arenaSpeedAuraPercent } from '../../../shared/champions.ts'
import { Button } from '../../pieces/button.tsx'
import { ChampionOrder } from '../../pieces/champion-order.tsx'
import { Field } from '../../pieces/field.tsx'
import { useGrowing } from '../../pieces/growing.ts'
import { Note } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { Switch } from '../../pieces/switch.tsx'
import { describeAura } from '../../words/champion-auras.ts'
import type { Draft } from './champion-select.tsx'
import { DraftFace } from './draft-face.tsx'
import { isVaulted, type RosterHero } from './draft-pool.ts'

/**
 * Turning the switch sends autoSpeedAura alone, so the patch leaves leaderPriority out and says
 * nothing about the manual order.
 */
export function LeaderSelection({ draft }: { draft: Draft }) {
  const { policy, change } = draft
  const isAuto = policy.autoSpeedAura
  return (
    <div>
      <Section
        title="Ally Leader Selection"
        label="Ally leader selection"
        aside={<small>{isAuto ? 'Auto Speed Aura' : 'Manual priority'}</small>}
      >
        <Field
          label="Auto-pick highest Arena / All-Battles Speed Aura"
          note={
            isAuto
              ? 'Breaks speed aura ties by champion power. Switch off to set a manual leader priority list.'
              : 'Off — uses your manual leader priority list below, then first-picked survivor.'
          }
        >
          <Switch checked={isAuto} onChange={autoSpeedAura => change(() => ({ autoSpeedAura }))} />
        </Field>
      </Section>
      {isAuto ? <SpeedAuras draft={draft} /> : <ManualLeaders draft={draft} />}
      <Note>
        {isAuto
          ? 'If no surviving ally has an Arena or All-Battles Speed Aura, your manual leader priority list decides, then the first-picked survivor.'
          : 'If no surviving ally matches the manual leader list, the first-picked surviving ally is selected as leader.'}
      </Note>
    </div>
  )
}

/** Fastest first, then by the champions’ own ids */
function speedLeaders(tagged: RosterHero[]): { hero: RosterHero; speed: number }[] {
  // Champions with no matching aura score 0 and drop out before the sort. Equal speeds fall back
  // to the lower id, so the ranking doesn't depend on the order of the pool: 24% for id 50, 30%
  // for id 20 and 24% for id 30 come out as 20, 30, 50. The sort works in place, but on the new
  // array from map and filter, so pool.tagged keeps its order.
  return tagged
    .map(hero => ({ hero, speed: arenaSpeedAuraPercent(hero.Auras) }))
    .filter(({ speed }) => speed > 0)
    .sort((one, other) => other.speed - one.speed || one.hero.Id - other.hero.Id)
}

function SpeedAuras({ draft: { pool, nameOf, gradeOf } }: { draft: Draft }) {
  const leaders = speedLeaders(pool.tagged)
  // The list is sorted, so its first speed is the largest and each share lies above 0 and up to 1:
  // with 30 as best, an aura of 24 gets 0.8. The 1 stands in only when there are no leaders, and
  // then no share is computed.
  const best = leaders[0]?.speed ?? 1
  return (
    <Section title="Tagged champions with Arena / All-Battles Speed Auras">
      {leaders.length === 0 ? (
        <Note>
          {pool.heroes.size === 0
            ? 'Roster not loaded'
            : 'No tagged champions have an unconditional Arena or All-Battles Speed Aura.'}
        </Note>
      ) : (
        <ol className="order-list champion-order speed-auras" aria-label="Qualifying speed aura preview">
          {leaders.map(({ hero, speed }, index) => (
            <li key={hero.Id} data-off={isVaulted(hero) || undefined}>
              <span className="rank">#{index + 1}</span>
              <DraftFace hero={hero} name={nameOf(hero.Id)} grade={gradeOf(hero.Id)} />
              <span className="list-name cut">{nameOf(hero.Id)}</span>
              <span className="aura" style={{ '--share': speed / best } as CSSProperties}>
                +{speed}% SPD
              </span>
            </li>
          ))}
        </ol>
      )}
    </Section>
  )
}

/**
 * Both edits here replace the whole leaderPriority array. Reordering and removing hand over the
 * complete new order, while re-adding appends the id at the end, as the lowest priority. The
 * append builds on the policy that change passes in, not on the list captured when the button was
 * drawn. An id that is not in the roster still gets its row, with an undefined hero.
 */
function ManualLeaders({ draft }: { draft: Draft }) {
  const { policy, pool, change, nameOf, gradeOf } = draft
  const { leaderPriority } = policy
  // The tagged champions that the order leaves out, in pool order. The memo keeps the same array
  // until the pool or the priority list changes, so useGrowing isn't handed a new list on each
  // render.
  const excluded = useMemo(
    () => pool.tagged.filter(hero => !leaderPriority.includes(hero.Id)),
    [pool.tagged, leaderPriority],
  )
  // The buttons come from drawn, while the test for showing the section uses excluded. The scroll
  // handler has to stay on the section that holds those buttons.
  const { drawn, onScroll } = useGrowing(excluded)
  return (
    <Section title="Manual Leader Priority List" aside={<small>{leaderPriority.length} ordered</small>}>
      {leaderPriority.length === 0 ? (
        <Note>
          No manual leader priorities configured. Re-add from excluded tagged champions below or select tags first.
        </Note>
      ) : (
        <div className="priorities scrolls">
          <ChampionOrder
            label="Manual leader priority list"
            order={leaderPriority}
            writable
            nameOf={nameOf}
            portraitOf={id => (
              <DraftFace hero={pool.heroes.get(id)} name={`${nameOf(id)} (ID ${id})`} grade={gradeOf(id)} />
            )}
            noteOf={id => ({ note: <Auras hero={pool.heroes.get(id)} />, off: isVaulted(pool.heroes.get(id)) })}
            removeLabel={name => `Remove ${name} from leader priority`}
            onChange={leaderPriority => change(() => ({ leaderPriority }))}
          />
        </div>
      )}
      {excluded.length > 0 && (
        <section className="excluded scrolls" aria-label="Excluded tagged champions" onScroll={onScroll}>
          <Note>Removed from leader list (click to re-add):</Note>
          {drawn.map(hero => (
            <Button
              key={hero.Id}
              onClick={() => void change(({ leaderPriority }) => ({ leaderPriority: [...leaderPriority, hero.Id] }))}
            >
              + {nameOf(hero.Id)}
            </Button>
          ))}
        </section>
      )}
    </Section>
  )
}

/**
 * The text names only the first aura and the tooltip lists them all. The speed mark also looks at
 * them all, so it can be set while the visible text names another aura. A false result becomes
 * undefined, which makes React leave the attribute out.
 */
function Auras({ hero }: { hero: RosterHero | undefined }) {
  // A champion missing from the roster is treated like one without auras: the list is empty, first
  // is undefined and the plain text is returned.
  const [first, ...others] = hero?.Auras ?? []
  if (!first) return 'No aura'
  return (
    <span
      data-speed={arenaSpeedAuraPercent([first, ...others]) > 0 || undefined}
      title={[first, ...others].map(describeAura).join(' · ')}
    >
      {describeAura(first)}
    </span>
  )
}
