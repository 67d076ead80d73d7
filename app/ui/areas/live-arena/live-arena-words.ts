/*
 * Turns readings and the policy of the Live Arena into short lines of text. The functions are pure
 * and hold no state, so the same input gives the same words apart from how the clock time is
 * formatted. Where a reading is absent, the line says so instead of being left out.
 */
import type { LiveArenaPolicy } from '../../../shared/settings/live-arena.ts'
import type { ArenaDraft, LiveLobby, SnapshotState } from '../../../shared/snapshot/snapshot.ts'
import { formatClock } from '../../words/figures.ts'
import { counted } from '../../words/phrases.ts'

type ArenaReading = Pick<SnapshotState, 'Arena' | 'Capabilities'>

/** Such as "Ranked window open until 16:00:00 · Matchmaking in progress" */
export function lobbyLine({ HasSchedule, WindowOpen, ScheduleChangesAtUtc, MatchmakingInProgress }: LiveLobby): string {
  // The state and the time are used only when a schedule was read; without one, an unset
  // WindowOpen must not be told as a closed window.
  const state = WindowOpen ? 'open' : 'closed'
  const until = ScheduleChangesAtUtc ? ` until ${formatClock(ScheduleChangesAtUtc)}` : ''
  const schedule = HasSchedule ? `Ranked window ${state}${until}` : 'Ranked schedule unavailable'
  return MatchmakingInProgress ? `${schedule} · Matchmaking in progress` : schedule
}

/**
 * The phase line has to stay first: the observation panel splits it off and puts the suggestion
 * beside it.
 */
export function draftLines(draft: ArenaDraft, nameOf: (typeId: number) => string): string[] {
  // Ids of 0 are places not picked yet and are dropped, so [816, 0, 303] names two champions. With
  // none left the joined text is empty and the default takes its place.
  const picks = (typeIds: number[]) =>
    typeIds
      .filter(typeId => typeId > 0)
      .map(nameOf)
      .join(', ') || 'None observed'
  const slots = (ours: number, theirs: number) => `yours ${slotNumber(ours)}, opponent ${slotNumber(theirs)}`
  return [
    `Draft phase ${draft.Phase} · ${draft.OurTurn ? 'Your turn' : 'Opponent’s turn'}`,
    `Your picks · ${picks(draft.OurTypeIds)}`,
    `Opponent picks · ${picks(draft.EnemyTypeIds)}`,
    `Ban slots · ${slots(draft.OurBannedSlot, draft.EnemyBannedSlot)}`,
    `Leader slots · ${slots(draft.OurLeaderSlot, draft.EnemyLeaderSlot)}`,
  ]
}

function slotNumber(slot: number): string {
  // Any negative slot means not chosen. The others move up by one for the reader, so slot 0 reads
  // as 1.
  return slot < 0 ? '—' : String(slot + 1)
}

export function noDraftLine({ Arena, Capabilities }: ArenaReading): string {
  // An error in reading the draft comes first, then the message of the capability, then the fixed
  // text. Using || also passes over empty messages, not only missing ones.
  return `Draft · ${Arena?.DraftError || messageFor('arena.draft', Capabilities) || 'No draft observed'}`
}

export function finishLine({ Arena, Capabilities }: ArenaReading): string {
  const finish = Arena?.Finish
  // The finish reading can belong to another screen, so its result type is told only for this one;
  // otherwise result is false and the line falls through to unread.
  const isOurs = finish?.Screen === 'BattleFinishLiveArenaDialogContext'
  const result = isOurs && `Result type ${finish.ResultType}`
  const unread = messageFor('arena.finish', Capabilities) || 'No Live Arena result observed'
  return `Live Arena finish · ${Arena?.FinishError || result || unread}`
}

function messageFor(capability: string, capabilities: ArenaReading['Capabilities']): string | null | undefined {
  return capabilities.find(({ Id }) => Id === capability)?.Message
}

/** Such as "1 tag · 0 assigned across 3 roles · 1 ban · 1 manual leader" */
export function setupSummary({ selectedTags, roles, banPriority, ...policy }: LiveArenaPolicy): string {
  // The set counts champions, not entries: roles holding [10, 20] and [20, 30] give 3 assigned.
  const assigned = new Set(roles.flatMap(role => role.championIds)).size
  return [
    counted(selectedTags.length, 'tag'),
    `${assigned} assigned across ${counted(roles.length, 'role')}`,
    counted(banPriority.length, 'ban'),
    policy.autoSpeedAura ? 'Auto Speed Aura leader' : counted(policy.leaderPriority.length, 'manual leader'),
  ].join(' · ')
}

export function roleName({ roles }: Pick<LiveArenaPolicy, 'roles'>, id: string): string {
  return roles.find(role => role.id === id)?.name ?? id
}
