import type {
  ReadCapability,
  ReadCapabilityId,
  ReadCapabilityStatus,
  SnapshotState,
} from '../../../shared/snapshot/snapshot.ts'

/** Why a part of the sample has no value; null when it has one. */
type Cause = [status: ReadCapabilityStatus, code: string, message: string] | null

const noAccess: Cause = ['error', 'ACCESS_UNAVAILABLE', 'Process memory could not be read for this fixture client.']

/** In step with the values that the sample carries. */
export function demoCapabilities(state: SnapshotState): ReadCapability[] {
  const { Arena: arena, ViewsError, QuestsError, Roster } = state
  const read = (id: ReadCapabilityId, cause: Cause) => capability(id, state.ReadMemoryAllowed ? cause : noAccess)
  return [
    read('account', null),
    read('views', ViewsError === null ? null : ['error', 'VIEWS_READ_FAILED', ViewsError]),
    read('arena.classic', arena?.Classic ? null : ['inactive', 'NOT_OPEN', 'Classic Arena dialog is not open.']),
    read('arena.tag', ['inactive', 'NOT_OPEN', 'Tag Arena dialog is not open.']),
    read('arena.squads', ['inactive', 'NOT_DISPLAYED', 'Tag squad selection dialog is not open.']),
    read('arena.draft', arena?.Draft ? null : ['inactive', 'NOT_DISPLAYED', 'No live arena draft is active.']),
    read('arena.finish', ['inactive', 'NOT_DISPLAYED', 'No battle finish screen is visible.']),
    read('quests', QuestsError === null ? null : ['error', 'READ_FAILED', QuestsError]),
    capability('roster', Roster ? null : ['inactive', 'NOT_REQUESTED', 'Roster was not requested for this snapshot.']),
    ...(['equipment', 'shops', 'events', 'dungeon-selection', 'combat'] as const).map(unsupported),
  ]
}

function unsupported(id: ReadCapabilityId): ReadCapability {
  const message = `No semantic reader for ${id} is mapped on this build; a detected screen does not make its contents readable.`
  return capability(id, ['unsupported', 'READER_NOT_IMPLEMENTED', message])
}

function capability(Id: ReadCapabilityId, cause: Cause): ReadCapability {
  const [Status, Code, Message] = cause ?? ['available', null, null]
  return { Id, Status, Code, Message }
}
