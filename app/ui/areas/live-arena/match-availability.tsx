/*
 * Tells whether the routine can play ranked matches now and for what cause. The status is
 * requested only while the policy gate reports nothing, and the words are redone as time passes.
 */
import { usePolicyGate } from '../../feeds/policy-gate.ts'
import { useRoutineStatus } from '../../feeds/routine-status.ts'
import { useTimed } from '../../feeds/window-clock.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { Note } from '../../pieces/message.tsx'
import { Section } from '../../pieces/section.tsx'
import { type State, StateLabel } from '../../pieces/state.tsx'
import { withWallTimes } from '../../words/figures.ts'

/**
 * Translates activity states into label states; only complete changes its name, to done.
 */
const STATES = { complete: 'done', ready: 'ready', waiting: 'waiting' } as const satisfies Record<string, State>

/** Why the routine does or does not play now. */
export function MatchAvailability({ client }: { client: Client }) {
  const isOpen = usePolicyGate(client).length === 0
  // The hook has to run on each render, so a closed gate is expressed by passing null instead of
  // skipping the call.
  const { status, error } = useRoutineStatus(isOpen ? client.identity : null)
  // An error hides the activity even if an earlier status is still held.
  const activity = error === null ? status?.activities['Live Arena'] : undefined
  const cause = useTimed(now => withWallTimes(activity?.cause ?? '', now))
  return (
    <Section title="Match availability">
      {activity && cause && (
        <p>
          <StateLabel state={STATES[activity.state]}>{cause}</StateLabel>
        </p>
      )}
      <Note>
        The ranked policy cancels Win Streak prompts and uses Auto during combat. Saving only configures this account.
      </Note>
    </Section>
  )
}
