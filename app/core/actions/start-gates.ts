import { isDeepStrictEqual } from 'node:util'
import type { ActionRequest } from '../../shared/action-request.ts'
import type { DailyPolicy } from '../../shared/settings/daily-policy.ts'
import { okSnapshot } from '../../shared/snapshot/reading.ts'
import type { SnapshotEnvelope } from '../../shared/snapshot/snapshot.ts'
import { ACTION_FRESH_MS, isFreshTime } from '../../shared/time.ts'
import { liveArenaForeground, liveArenaLobbyVisible } from '../live-arena/live-arena-screens.ts'
import type { ObservationStore, ObservedClient } from '../observation/observation.ts'
import type { SettingsStores } from '../settings/stores.ts'
import type { ActionSquads } from '../squad-gear/action-squads.ts'
import type { AccountControls } from './account-control.ts'
import type { ActionHosts } from './action-hosts.ts'
import type { Activation } from './activation.ts'
import type { ChannelBlocks } from './channel-blocks.ts'
import { type Outfit, readOutfit } from './engine-message.ts'
import type { PriorityReads } from './priority-reads.ts'

export interface GateParts {
  demo: boolean
  store: ObservationStore
  accounts: AccountControls
  activation: Activation
  reads: PriorityReads
  hosts: ActionHosts
  channels: ChannelBlocks
  settings: Pick<SettingsStores, 'dailyPolicy' | 'campaignTeam' | 'ironTwins'>
  squads: ActionSquads
  now: () => number
}

interface Asked {
  request: ActionRequest
  parts: GateParts
}

/** A request for an account that its client shows at this moment. */
interface Seen extends Asked {
  client: ObservedClient
  /** Everything that follows goes by this one. */
  snapshot: SnapshotEnvelope
  /** Start of the game process. */
  startedUtc: string
}

export interface ClearedStart extends Seen {
  outfit: Outfit
}

/** Answers with the refusal, or with anything that is none. */
type Gate<Facts> = (facts: Facts) => string | false | null | undefined

const STOPPED = 'BOT_ACCOUNT_STOPPED: Start this account from its tab.'

const permission: Gate<Asked>[] = [
  ({ parts }) => parts.demo && 'ACTION_DEMO_DISABLED: Fixture mode never executes game commands.',
  ({ parts }) => !parts.accounts.running && 'BOT_STOPPED: Press Start in the header before running game actions.',
  ({ parts, request }) => !parts.accounts.isEnabled(request.accountId) && STOPPED,
  ({ parts, request: { accountId } }) =>
    parts.accounts.mode(accountId) &&
    `ACTION_ACCOUNT_PAUSED: Account ${accountId} is paused; resume it before new game actions.`,
]

const game: Gate<Seen>[] = [
  ({ parts, request: { accountId, pid, sessionId } }) =>
    !parts.accounts.isEnabled(accountId, pid, sessionId) && STOPPED,
  ({ parts, snapshot }) => parts.activation.block(snapshot)?.reason,
  asked =>
    asked.request.accessoryUpgrade &&
    !dailyPolicyOf(asked).dailyQuestsEnabled &&
    'ACCESSORY_UPGRADE_POLICY_CHANGED: Enable Daily quests in Run order.',
  asked =>
    asked.request.action === 'gear-ascension' &&
    !approves(dailyPolicyOf(asked), 'gearAscensionEnabled') &&
    'GEAR_ASCENSION_POLICY_CHANGED: Enable Daily quests and the Advanced gear ascension quest.',
  asked =>
    asked.request.action === 'glyph-apply' &&
    !approvesGlyphs(dailyPolicyOf(asked), asked.request) &&
    'GLYPH_POLICY_CHANGED: The enabled Daily policy and exact Glyph selection are required.',
  ({ request, snapshot }) =>
    request.action !== 'live-arena-match' &&
    liveArenaForeground(snapshot.state) &&
    'ACTION_LIVE_ARENA_ACTIVE: Wait for the foreground Live Arena match to clear.',
  ({ request, snapshot }) =>
    ['classic-arena-farm', 'tag-arena-farm'].includes(request.action) &&
    liveArenaLobbyVisible(snapshot.state) &&
    'ACTION_LIVE_ARENA_LOBBY: Return to Bastion before starting Classic or Tag Team Arena.',
  ({ parts, request, snapshot }) =>
    parts.reads.isRestartPending(request.accountId, snapshot) &&
    'ACTION_RESTART_READ_PENDING: Wait for a game observation captured after Stop.',
  ({ parts, request, client }) =>
    parts.reads.pending(client, request.accountId) &&
    'ACTION_ACCOUNT_BUSY: Waiting for a fresh game read after an action.',
  ({ parts, request }) => parts.squads.squadGearBlock(request.accountId, request),
]

const turn: Gate<Seen>[] = [
  ({ parts, client }) =>
    parts.hosts.awaitsReplacement(client) && 'ACTION_ACCOUNT_BUSY: Waiting for the replacement action host.',
  ({ parts, request: { pid, sessionId } }) => {
    const block = parts.channels.of(pid, sessionId)
    return block && `${block.error.code}: ${block.error.message}`
  },
]

/** Throws the first refusal; nothing has happened then. */
export function passGates(request: ActionRequest, parts: GateParts): ClearedStart {
  const asked = { request, parts }
  pass(permission, asked)
  const seen = { ...asked, ...sighting(asked) }
  pass(game, seen)
  const outfit = readOutfit(request, parts)
  pass(turn, seen)
  return { ...seen, outfit }
}

function pass<Facts>(gates: Gate<Facts>[], facts: Facts): void {
  for (const gate of gates) {
    const refusal = gate(facts)
    if (refusal) throw new Error(refusal)
  }
}

/** The client as it shows the account now. */
function sighting({ request, parts }: Asked): Omit<Seen, keyof Asked> {
  const client = parts.store.clients.get(request.pid)
  const snapshot = client && okSnapshot(client.result)
  const { Account, StartedUtc: startedUtc } = snapshot?.state ?? {}
  const isMeant = client?.sessionId === request.sessionId && Account?.AccountId === request.accountId
  const isFresh = isFreshTime(snapshot?.captured_utc ?? null, parts.now(), ACTION_FRESH_MS)
  if (client?.phase !== 'attached' || !isMeant || !snapshot || !startedUtc || !isFresh)
    throw new Error('ACTION_IDENTITY_UNAVAILABLE: Wait for a fresh account/session read.')
  return { client, snapshot, startedUtc }
}

function dailyPolicyOf({ request, parts }: Asked): DailyPolicy {
  return parts.settings.dailyPolicy.settings(request.accountId)
}

function approves(policy: DailyPolicy, quest: 'gearAscensionEnabled' | 'glyphEnabled'): boolean {
  return policy.dailyQuestsEnabled && policy[quest] === true
}

function approvesGlyphs(policy: DailyPolicy, { glyphPolicy }: ActionRequest): boolean {
  return approves(policy, 'glyphEnabled') && isDeepStrictEqual(policy.glyphPolicy, glyphPolicy)
}
