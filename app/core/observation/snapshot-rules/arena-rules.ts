/*
 * Checks the arena part of a snapshot: first that each error and value pair is coherent, then the
 * contents of the live lobby and live match against the open views. Because the pairs come first,
 * a lobby that has both an error and a bad member draws the pair sentence.
 */
import type { SnapshotArena, SnapshotState } from '../../../shared/snapshot/snapshot.ts'
import { checkLiveLobby, checkLiveMatch } from './live-arena-rules.ts'

type Member = keyof SnapshotArena

/** The dialogs of the first two always resolve one side of their pair. */
const families: [label: string, error: Member, value: Member, bothMayBeNull: boolean][] = [
  ['classic list', 'ClassicError', 'Classic', false],
  ['tag list', 'TagError', 'Tag', false],
  ['tag squads', 'SquadsError', 'Squads', true],
  ['live draft', 'DraftError', 'Draft', true],
  ['battle finish', 'FinishError', 'Finish', true],
  ['live arena lobby', 'LiveLobbyError', 'LiveLobby', true],
  ['live arena match', 'LiveMatchError', 'LiveMatch', true],
]

export function checkFamilyGrammar({ Arena: arena, Views: views }: SnapshotState): string | null {
  if (!arena) return null
  return (
    checkPairs(arena) ??
    (arena.LiveLobby && checkLiveLobby(arena.LiveLobby, views)) ??
    (arena.LiveMatch && checkLiveMatch(arena.LiveMatch, views))
  )
}

function checkPairs(arena: SnapshotArena): string | null {
  for (const [label, error, value, bothMayBeNull] of families) {
    // Compares with null and not by truthiness, so an empty error text still counts as an error.
    if (arena[error] !== null && arena[value] !== null)
      return `${label} family has both ${error} and ${value} non-null (a §6 impossible state)`
    // With both sides null, the tag list is refused but the live draft passes, as its last flag is
    // true.
    if (arena[error] === null && arena[value] === null && !bothMayBeNull)
      return `${label} family has neither ${error} nor ${value} (a §6 impossible state: the dialog read always resolves one of the two)`
  }
  return null
}
