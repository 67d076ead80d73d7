/*
 * Shows the last snapshot of the Live Arena as two rows of portraits and a list of lines, with a
 * suggested ban or leader when there is one. The draft itself is shown whatever its age, but the
 * suggestion must pass stricter tests: our turn, a loaded policy, an open gate and a recent
 * snapshot. The same suggestion feeds the ring around a portrait and the text beside the phase.
 * The portraits are hidden from screen readers, which get the draft from the lines.
 */
import '../arena/arena.css'
import type { LiveArenaPolicy } from '../../../shared/settings/live-arena.ts'
import { okSnapshot } from '../../../shared/snapshot/reading.ts'
import type { ArenaDraft } from '../../../shared/snapshot/snapshot.ts'
import { isFreshTime } from '../../../shared/time.ts'
import { useChampionCatalog } from '../../feeds/champion-catalog.ts'
import { usePolicyGate } from '../../feeds/policy-gate.ts'
import { useTimed } from '../../feeds/window-clock.ts'
import type { Client } from '../../feeds/workspace-mirror.ts'
import { Portrait } from '../../pieces/portrait.tsx'
import { Section } from '../../pieces/section.tsx'
import { StateLabel } from '../../pieces/state.tsx'
import { championNameWithTypeId } from '../../words/champion-names.ts'
import { formatLocalDateTime } from '../../words/figures.ts'
import { useChampions } from '../champions.ts'
import { type LiveArenaChoice, openDraft, suggestLiveArenaChoice } from './live-arena-choice.ts'
import { draftLines, finishLine, lobbyLine, noDraftLine } from './live-arena-words.ts'

interface ClientObservationProps {
  client: Client
  demo: boolean
  policy: LiveArenaPolicy | null
}

/** What the game showed last of the Live Arena. */
export function ClientObservation({ client, demo, policy }: ClientObservationProps) {
  const { names } = useChampionCatalog()
  const suggestion = useSuggestion(client, policy)
  const nameOf = (typeId: number) => championNameWithTypeId(typeId, names)
  const snapshot = okSnapshot(client.result)
  // Without a usable snapshot this empty state lets noDraftLine and finishLine fall back to their
  // default texts, so the list still says that nothing was observed.
  const state = snapshot?.state ?? { Arena: null, Capabilities: [] }
  const arena = state.Arena
  // A draft that came with an error isn't drawn; noDraftLine then tells the error in its place.
  const draft = arena?.DraftError ? null : arena?.Draft
  // The first line is split off to carry the suggestion. A draft gives five lines, so four remain
  // as details; without a draft there is one line and no details.
  const [phase, ...details] = draft ? draftLines(draft, nameOf) : [noDraftLine(state)]
  return (
    <Section
      title={demo ? 'Demo observation' : 'Last client observation'}
      aside={snapshot && <small>{formatLocalDateTime(snapshot.captured_utc)}</small>}
    >
      {draft && <Draft draft={draft} suggestion={suggestion} />}
      <ul className="lines">
        {arena?.LiveLobby && <li>{lobbyLine(arena.LiveLobby)}</li>}
        <li>
          {phase}
          <span role="status" className="suggestion">
            {suggestion && (
              <StateLabel state="ready">
                Suggested {suggestion.kind} · {nameOf(suggestion.id)} · slot {suggestion.slot + 1}
              </StateLabel>
            )}
          </span>
        </li>
        {details.map(line => (
          <li key={line}>{line}</li>
        ))}
        <li>{finishLine(state)}</li>
      </ul>
    </Section>
  )
}

/** The draft goes on by the second: an older read suggests nothing. */
const DRAFT_FRESH_MS = 5001

/**
 * Hooks can't be called conditionally, so each of them runs first and the conditions are joined
 * only in the return.
 */
function useSuggestion(client: Client, policy: LiveArenaPolicy | null): LiveArenaChoice | null {
  const { auras } = useChampionCatalog()
  const snapshot = okSnapshot(client.result)
  const isOpen = usePolicyGate(client).length === 0
  // The age is measured against the time that useTimed passes in, not against the moment the
  // snapshot arrived.
  const isFresh = useTimed(now => snapshot !== null && isFreshTime(snapshot.captured_utc, now, DRAFT_FRESH_MS))
  // Stricter than the draft that is drawn: openDraft also asks for the capability to be available
  // and for our turn.
  const draft = snapshot && openDraft(snapshot.state)
  return draft && policy && isOpen && isFresh ? suggestLiveArenaChoice({ draft, policy, auras }) : null
}

/** Two teams face each other. Whom the routine would choose is ringed. */
function Draft({ draft, suggestion }: { draft: ArenaDraft; suggestion: LiveArenaChoice | null }) {
  // A ban is aimed at the opponent, so its slot belongs to their row; a leader is one of ours. A
  // ban of slot 2 rings the third portrait of theirs and gives ours undefined. Without a
  // suggestion both rows get undefined.
  const side = suggestion?.kind === 'ban' ? 'theirs' : 'ours'
  const slotOf = (other: string) => (side === other ? suggestion?.slot : undefined)
  return (
    <div className="draft" aria-hidden="true">
      <Line side="ours" typeIds={draft.OurTypeIds} banned={draft.OurBannedSlot} suggested={slotOf('ours')} />
      <Line side="theirs" typeIds={draft.EnemyTypeIds} banned={draft.EnemyBannedSlot} suggested={slotOf('theirs')} />
    </div>
  )
}

/**
 * Slots count from 0. A banned value of -1 equals none of the drawn slots, so no portrait is
 * marked, and an undefined suggested works the same way.
 */
interface LineProps {
  side: 'ours' | 'theirs'
  typeIds: number[]
  banned: number
  suggested: number | undefined
}

function Line({ side, typeIds, banned, suggested }: LineProps) {
  const { nameOf, gradeOf } = useChampions()
  return (
    <ol data-side={side}>
      {[0, 1, 2, 3, 4].map(slot => {
        // Five places are drawn even if fewer ids were read: a missing id becomes 0, and like an
        // unpicked 0 it gives an empty place.
        const typeId = typeIds[slot] ?? 0
        return (
          <li key={slot} data-suggested={slot === suggested || undefined}>
            {typeId > 0 ? (
              <Portrait typeId={typeId} grade={gradeOf(typeId)} title={nameOf(typeId)} isBanned={slot === banned} />
            ) : (
              <i />
            )}
          </li>
        )
      })}
    </ol>
  )
}
