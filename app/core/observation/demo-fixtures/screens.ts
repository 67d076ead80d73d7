import type { SnapshotArena, SnapshotState, ViewIdentity } from '../../../shared/snapshot/snapshot.ts'

const classicArena = screen(1051, 'ClassicArenaDialogContext')
const quests = screen(2001, 'QuestsDialogContext')
const draft = screen(1107, 'LiveArenaDraftDialogContext')
const battle = screen(2002, 'BattleViewContext')
const shops = screen(2003, 'ShopAggregatorDialogContext')
const events = screen(2004, 'SoloEventsDialogContext')
const dungeons = screen(2005, 'DungeonsDialogContext')
const unresolved = screen(2006, '')

/** The screens that a client shows in turn; a sentence where they could not be read. */
const programmes: Record<number, (ViewIdentity[] | string)[]> = {
  101: [[classicArena], [], [quests], 'View inventory read failed: the AppViewModel view list could not be read.'],
  102: [[draft], [battle]],
  103: ['View inventory unavailable: process memory could not be read.'],
  104: [[shops, events]],
  105: [[dungeons, unresolved]],
}

export function demoViews(pid: number, tick: number): Pick<SnapshotState, 'ViewsError' | 'Views'> {
  const programme = programmes[pid] ?? []
  const shown = programme[tick % programme.length] ?? []
  return typeof shown === 'string'
    ? { ViewsError: shown, Views: null }
    : { ViewsError: null, Views: shown.map(view => ({ ...view })) }
}

export function demoArena(views: ViewIdentity[] | null): SnapshotArena {
  const shows = ({ Key }: ViewIdentity) => !!views?.some(view => view.Key === Key)
  const inClassicArena = shows(classicArena)
  const inDraft = shows(draft)
  return {
    ClassicError: inClassicArena ? null : 'Classic Arena dialog is not open.',
    Classic: inClassicArena ? classicList() : null,
    TagError: 'Tag Arena dialog is not open.',
    Tag: null,
    SquadsError: 'Not observed.',
    Squads: null,
    DraftError: inDraft ? null : 'No draft open.',
    Draft: inDraft ? openDraft() : null,
    FinishError: 'No result observed.',
    Finish: null,
    LiveLobby: null,
    LiveLobbyError: null,
    LiveMatch: null,
    LiveMatchError: null,
  }
}

function screen(Key: number, ContextClass: string): ViewIdentity {
  return { Key, State: 2, Visibility: 1, ContextClass, GrimForestChestRewardType: null }
}

function classicList(): SnapshotArena['Classic'] {
  const opponent = {
    Index: 0,
    Id: 123,
    Name: 'Fixture opponent',
    TeamPower: 180_000,
    Points: 2800,
    HeroTypeIds: [101, 102, 103, 104],
    Clan: 'DEMO',
    PowerShown: '180K',
    TeamsPower: 180_000,
    Status: 0,
  }
  return { Tag: false, Opponents: [opponent], FreeRefresh: true }
}

function openDraft(): SnapshotArena['Draft'] {
  return {
    Phase: 2,
    OurTurn: true,
    WeStarted: true,
    EnemyTypeIds: [201],
    OurTypeIds: [101, 102],
    EnemyBannedSlot: -1,
    OurBannedSlot: -1,
    ProposedEnemyBan: -1,
    EnemyLeaderSlot: -1,
    OurLeaderSlot: -1,
  }
}
