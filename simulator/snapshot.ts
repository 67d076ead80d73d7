import { resource } from '../app/shared/resources.ts'
import {
  ENGINE_API_VERSION,
  READ_CAPABILITY_IDS,
  type ReadCapability,
  type ReadCapabilityId,
  type SnapshotAccount,
  type SnapshotArena,
  type SnapshotEnvelope,
  type SnapshotState,
  type ViewIdentity,
} from '../app/shared/snapshot/snapshot.ts'
import { instantOf, lastMidnight, nextMidnight, stamp, utcDay } from '../app/shared/time.ts'
import { type Account, openCrypts, PLAYTIME, PLAYTIME_REWARDS } from './game/account.ts'
import { type ArenaPage, FREE_REFRESH_EVERY } from './game/arena.ts'
import { readDemonLord } from './game/demon-lord.ts'
import { readDoomTower } from './game/doom-tower.ts'
import type { Client } from './game/game.ts'
import { readDialogs, readLobby, readMatch } from './game/live-arena.ts'
import { marketStock } from './game/market.ts'
import { balance } from './game/stock.ts'

/** The digest of the game's code that every client of this game reports. */
export const GAME_DIGEST = '5f1a7c0e'.repeat(8)

const NOT_REQUESTED = 'Roster was not requested for this snapshot.'

/** What the engine's reader says about a client. `clock`: the time on the machine that plays. */
export function readClient(client: Client, now: number, clock = now): SnapshotEnvelope {
  return {
    ok: true,
    engine_api_version: ENGINE_API_VERSION,
    reader_version: 'simulated game',
    pid: client.pid,
    captured_utc: stamp(clock),
    action_gate: {
      status: 'reported',
      code: null,
      message: null,
      capabilities: [{ capability: 'actions', enabled: true, cause: null }],
      flaps: [],
    },
    state: readState(client, now, clock),
  }
}

/** What it says when it is asked for every champion of the account, too. */
export function readClientWithRoster(client: Client, now: number, clock = now): SnapshotEnvelope {
  const envelope = readClient(client, now, clock)
  if (!client.account) return envelope
  const { id, champions } = client.account
  Object.assign(envelope.state, {
    RosterError: null,
    Roster: { AccountId: id, HeroCount: champions.length, Heroes: champions },
    Capabilities: envelope.state.Capabilities.map(row => (row.Id === 'roster' ? available('roster') : row)),
  })
  return envelope
}

function readState(client: Client, now: number, clock: number): SnapshotState {
  const { pid, startedUtc, account, screens } = client
  const read = {
    Account: account && readAccount(account, now, clock),
    Arena: account && readArena(account, screens, now),
    Quests: account && { TotalCount: account.quests.length, Quests: account.quests },
    Views: screens.map(readView),
  }
  return {
    Pid: pid,
    StartedUtc: startedUtc,
    ImagePath: `C:\\Games\\${pid}\\Raid.exe`,
    ProductVersion: '11.90.1',
    Foreground: false,
    Minimized: false,
    WindowVisible: true,
    QueryLimitedAllowed: true,
    ReadMemoryAllowed: true,
    Status: account ? 'candidate-state-validated' : 'waiting-for-login',
    Detail: account ? null : 'No account is logged in.',
    GameAssemblySha256: GAME_DIGEST,
    AnchorCandidates: account ? 1 : 0,
    ValidRoots: account ? 1 : 0,
    ...read,
    QuestsError: account ? null : 'No account is logged in.',
    RosterError: NOT_REQUESTED,
    Roster: null,
    ViewsError: null,
    Capabilities: READ_CAPABILITY_IDS.map(id => readCapability(id, read)),
    Modules: modules,
  }
}

function readAccount(account: Account, now: number, clock: number): SnapshotAccount {
  const { id, stock } = account
  const today = lastMidnight(now)
  const { revision, refreshesAt } = marketStock(now)
  return {
    AccountId: id,
    DisplayName: account.name,
    Level: account.level,
    RslHelperAccountKey: `um${id}`,
    Energy: stock.amount(resource.energy),
    Silver: stock.amount(resource.silver),
    Gems: stock.amount(resource.gem),
    ClassicTokens: stock.amount(resource.classicToken),
    TagTokens: stock.amount(resource.tagToken),
    LiveTokens: stock.amount(resource.liveToken),
    FactionWars: {
      DayUtc: utcDay(now),
      ValidUntilUtc: stamp(nextMidnight(now)),
      OpenKeyResourceTypeIds: openCrypts(now),
      Error: null,
    },
    DemonLord: readDemonLord(account.demonLord, stock, now),
    DoomTower: readDoomTower(account.doomTower, account.background, now),
    ArenaInbox: readInbox(account, clock),
    PlaytimeRewards: {
      Collected: account.playtimeCollected,
      Total: PLAYTIME_REWARDS,
      AllUnlockAtUtc: stamp(today + PLAYTIME),
      ResetAtUtc: stamp(nextMidnight(now)),
    },
    MarketStock: { Revision: revision, NextRefreshUtc: stamp(refreshesAt) },
    ResourceBalances: stock.entries().map(([type, amount]) => balance(type, amount)),
  }
}

/** The engine runs on the machine that plays, and tells by its clock what has not expired. */
function readInbox({ inbox }: Account, clock: number): SnapshotAccount['ArenaInbox'] {
  const items = inbox.filter(({ ExpiresUtc }) => instantOf(ExpiresUtc) > clock)
  return { AsOfUtc: stamp(clock), Error: null, Items: items }
}

function readArena(account: Account, screens: readonly string[], now: number): SnapshotArena {
  const list = (Tag: boolean, { opponents, refreshedAt }: ArenaPage) => {
    return { Tag, Opponents: opponents, FreeRefresh: now - refreshedAt >= FREE_REFRESH_EVERY }
  }
  const classicOpen = screens.includes('ArenaDialogContext')
  const tagOpen = screens.includes('Arena3x3DialogContext')
  const lobbyOpen = screens.includes('LiveArenaDialogContext')
  const match = readMatch(account)
  return {
    Classic: classicOpen ? list(false, account.arenas.classic) : null,
    ClassicError: classicOpen ? null : 'Classic Arena dialog is not open.',
    Tag: tagOpen ? list(true, account.arenas.tag) : null,
    TagError: tagOpen ? null : 'Tag Arena dialog is not open.',
    Squads: null,
    SquadsError: null,
    DraftError: null,
    FinishError: null,
    ...readDialogs(match),
    LiveLobby: lobbyOpen ? readLobby(account, now) : null,
    LiveLobbyError: null,
    LiveMatch: match,
    LiveMatchError: null,
  }
}

function readView(contextClass: string): ViewIdentity {
  return {
    Key: 1000 + [...contextClass].reduce((sum, letter) => sum + letter.charCodeAt(0), 0),
    State: 1,
    Visibility: 1,
    ContextClass: contextClass,
    GrimForestChestRewardType: null,
  }
}

/** Whether this sample carries the part, and if not, why. */
function readCapability(
  id: ReadCapabilityId,
  { Account, Arena, Quests }: Pick<SnapshotState, 'Account' | 'Arena' | 'Quests'>,
): ReadCapability {
  const whenOpen = (value: unknown) => (value ? available(id) : inactive(id, 'NOT_OPEN', 'Its screen is not open.'))
  switch (id) {
    case 'account':
      return Account ? available(id) : inactive(id, 'NOT_LOGGED_IN', 'No account is logged in.')
    case 'views':
      return available(id)
    case 'arena.classic':
      return whenOpen(Arena?.Classic)
    case 'arena.tag':
      return whenOpen(Arena?.Tag)
    case 'arena.squads':
      return whenOpen(Arena?.Squads)
    case 'arena.draft':
      return whenOpen(Arena?.Draft)
    case 'arena.finish':
      return whenOpen(Arena?.Finish)
    case 'quests':
      return Quests ? available(id) : inactive(id, 'NOT_LOGGED_IN', 'No account is logged in.')
    case 'roster':
      return inactive(id, 'NOT_REQUESTED', NOT_REQUESTED)
    default:
      return {
        Id: id,
        Status: 'unsupported',
        Code: 'READER_NOT_IMPLEMENTED',
        Message: `The simulated game has no reader for ${id}.`,
      }
  }
}

function available(Id: ReadCapabilityId): ReadCapability {
  return { Id, Status: 'available', Code: null, Message: null }
}

function inactive(Id: ReadCapabilityId, Code: string, Message: string): ReadCapability {
  return { Id, Status: 'inactive', Code, Message }
}

const modules = [
  'Raid.exe',
  'GameAssembly.dll',
  ...Array.from({ length: 110 }, (_, index) => `Module${index}.dll`),
].map((Name, index) => ({
  Name,
  Path: `C:\\Games\\Raid\\${Name}`,
  Base: 0x7ff0_0000_0000 + index * 0x100_0000,
  Bytes: 0x10_0000 + index * 0x1000,
}))
