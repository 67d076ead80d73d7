import assert from 'node:assert/strict'
import test from 'node:test'
import { demoRosterSnapshot, demoSnapshot } from './demo-fixtures.ts'
import { check, view } from './snapshot-rules/cases.ts'
import { validateSnapshot } from './snapshot-validation.ts'

test('only contract version 29 is read at all', () => {
  const versions: [actual: string, body: unknown][] = [
    ['missing', { ok: true }],
    ['28', { engine_api_version: 28 }],
    ['"29"', { engine_api_version: '29' }],
    ['null', { engine_api_version: null }],
    ['nested too deeply', JSON.parse(`{"engine_api_version":${'['.repeat(50_000)}${']'.repeat(50_000)}}`)],
  ]
  for (const [actual, body] of versions)
    assert.deepEqual(validateSnapshot(body, 101), { code: 'ENGINE_API_VERSION_MISMATCH', actual })
  for (const body of [null, [], 'text', 5, true])
    assert.deepEqual(validateSnapshot(body, 101), {
      code: 'ENGINE_SCHEMA_INVALID',
      reason: '200 body is not a JSON object',
    })
})

check('shape', [
  [null, {}],
  [
    'unknown member envelope.state.Account.ArenaInbox.Items[1].Extra',
    { 'Account.ArenaInbox.Items.1.Extra': null, ok: false },
  ],
  ['missing member envelope.state.Account.DisplayName', { 'Account.DisplayName': undefined }],
  ['envelope.state.Account.Level is not an integer', { 'Account.Level': 5.5 }],
  ['envelope.state.Account.Level is not an integer', { 'Account.Level': '5' }],
  ['envelope.state.Foreground is not a boolean', { Modules: null, Foreground: 1 }],
])

check('identity', [
  ['200 body carries ok !== true', { ok: false, pid: 7 }],
  ['envelope pid 7 disagrees with the requested pid 101', { pid: 7, Pid: 8 }],
  ['state.Pid 8 disagrees with the requested pid 101', { Pid: 8, 'Account.RslHelperAccountKey': 'x' }],
])

const row = (enabled: boolean, cause: unknown) => ({ capability: 'fight', enabled, cause })
const flap = { capability: 'fight', transitions: 3, window_seconds: 60, code: 'ACTION_GATE_FLAP', message: '' }
const reported = { status: 'reported', code: null, message: null, capabilities: [row(true, null)], flaps: [flap] }
check('action gate', [
  [
    'action_gate status unavailable without the §7 ACTION_GATE_UNAVAILABLE code (got null)',
    { 'action_gate.code': null, 'Arena.Classic': null },
  ],
  [
    'action_gate status unavailable without its human sentence (a §5.1 impossible state)',
    { 'action_gate.message': '' },
  ],
  [
    'action_gate status unavailable carries registry entries (a §5.1 impossible state)',
    { 'action_gate.flaps': [flap] },
  ],
  ['action_gate status "open" is neither "reported" nor "unavailable"', { 'action_gate.status': 'open' }],
  [null, { action_gate: { ...reported, capabilities: [row(false, { code: '', message: '' })] } }],
  [
    'action_gate status reported carries a named leg (a §5.1 impossible state)',
    { action_gate: { ...reported, code: '' } },
  ],
  [
    'action capability "fight" is enabled but carries a cause (a §5.1 impossible state)',
    { action_gate: { ...reported, capabilities: [row(true, { code: 'A', message: 'b' })] } },
  ],
  [
    'action capability "fight" is disabled without a named cause (a §5.1 impossible state)',
    { action_gate: { ...reported, capabilities: [row(false, null)] } },
  ],
  [
    'flap entry for "fight" does not carry the §7 ACTION_GATE_FLAP code (got "X")',
    { action_gate: { ...reported, flaps: [{ ...flap, code: 'X' }] } },
  ],
  [
    'flap entry for "fight" reports transitions 3 / window 0 s; both must be positive (§5.1 reports them honestly)',
    { action_gate: { ...reported, flaps: [{ ...flap, window_seconds: 0 }] } },
  ],
])

check('arena families', [
  [
    'classic list family has both ClassicError and Classic non-null (a §6 impossible state)',
    { 'Arena.ClassicError': '', 'Arena.TagError': null },
  ],
  [
    'tag list family has neither TagError nor Tag (a §6 impossible state: the dialog read always resolves one of the two)',
    { 'Arena.TagError': null },
  ],
  [null, { 'Arena.SquadsError': null, 'Arena.FinishError': null }],
  [null, { 'Arena.Classic.Opponents.0.Status': 7 }],
  ['arena.classic capability is available but state.Arena.Classic is null (a §6 impossible state)', { Arena: null }],
])

check('quests', [
  [null, { 'Quests.TotalCount': 5 }],
  [
    'quests TotalCount 2 is smaller than the 3 published rows (the raw count is never wrapped)',
    { 'Quests.TotalCount': 2, RosterError: '' },
  ],
  ['quests family has both QuestsError and Quests non-null (a §6 impossible state)', { QuestsError: '' }],
  [
    'quests family has neither QuestsError nor Quests (a §6 impossible state: the model-path read always resolves one of the two)',
    { Quests: null },
  ],
  [
    'quest 101 objective QuestCompletionByBattle is Interpreted:false but carries CountRequired, CountCollected, AreaTypeId, OnlyVictory (an uninterpreted objective crosses its class name only)',
    { 'Quests.Quests.0.Objectives.0.Interpreted': false },
  ],
])

check('views', [
  [null, { Views: [view('')] }],
  [
    'Views[0] carries Visibility 0; only visible entries (1) are published',
    { 'Views.0.Visibility': 0, Capabilities: [rosterCapability()] },
  ],
  ['Views and ViewsError are both non-null (a §6 impossible state)', { ViewsError: '' }],
  [
    'Views is null without a named ViewsError (a successful empty inventory is [], not null)',
    { Views: null, ViewsError: '' },
  ],
  [null, { Views: [{ ...view('GachaChestOverlayContext'), GrimForestChestRewardType: 62 }] }],
  [
    'Views[0] carries an invalid GrimForestChestRewardType',
    { Views: [{ ...view('GachaChestOverlayContext', 2), GrimForestChestRewardType: 62 }] },
  ],
])

function rosterCapability() {
  return { Id: 'roster', Status: 'inactive', Code: 'A', Message: 'b' }
}

check('capabilities', [
  [null, { Capabilities: demoSnapshot(101, 4).snapshot.state.Capabilities.toReversed() }],
  ['Capabilities[1].Id "moon" is not a fixed OBS-02 capability id', { 'Capabilities.1.Id': 'moon' }],
  ['Capabilities[1].Id "account" is a duplicate capability id', { 'Capabilities.1.Id': 'account' }],
  ['Capabilities[1].Status "on" is not one of available/inactive/unsupported/error', { 'Capabilities.1.Status': 'on' }],
  ['Capabilities[0] is available but carries a named cause (a §6 impossible state)', { 'Capabilities.0.Code': '' }],
  [
    'Capabilities[3] is inactive without a non-empty Code and Message (every non-available status names its cause)',
    { 'Capabilities.3.Code': '' },
  ],
  [
    'Capabilities is missing the fixed capability id "account"',
    { Capabilities: demoSnapshot(101, 4).snapshot.state.Capabilities.slice(1) },
  ],
  ['account capability is available but state.Account is null (a §6 impossible state)', { Account: null }],
  [
    'views capability reports error but state.Views carries a successful inventory',
    { 'Capabilities.1': { Id: 'views', Status: 'error', Code: 'A', Message: 'b' } },
  ],
  [
    'quests capability is available but state.Quests is null (a §6 impossible state)',
    { Quests: null, QuestsError: 'unread', 'Arena.Classic': null, 'Arena.ClassicError': 'closed' },
  ],
  [
    'arena.classic capability reports error but state.Arena.Classic carries a value',
    { 'Capabilities.2': { Id: 'arena.classic', Status: 'error', Code: 'A', Message: 'b' } },
  ],
])

const unavailableRoster = 'unavailable roster requires a named error and non-available capability'
check('roster on the state leg', [
  [unavailableRoster, { RosterError: '  ' }],
  [unavailableRoster, { 'Capabilities.8': { Id: 'roster', Status: 'available', Code: null, Message: null } }],
  ['roster capability is missing', { Capabilities: [] }],
])

const incomplete = 'roster value requires a validated account, available capability and null RosterError'
const invalidHeroes =
  'roster heroes require unique ascending positive int32 IDs, exact positive int32 TypeIds, valid grade/level and non-negative int32 Marker'
check(
  'roster',
  [
    [null, { 'Roster.Heroes.0.Grade': 3, 'Roster.Heroes.0.Level': 30 }],
    [invalidHeroes, { 'Roster.Heroes.0.Grade': 3, 'Roster.Heroes.0.Level': 31 }],
    [invalidHeroes, { 'Roster.Heroes.1.Id': 10501 }],
    [invalidHeroes, { 'Roster.Heroes.1.Marker': -1 }],
    [incomplete, { Status: 'partial' }],
    [incomplete, { RosterError: '' }],
    ['roster AccountId must match the observed account as a positive safe integer', { 'Roster.AccountId': 7 }],
    ['roster must be complete and bounded to 2048 heroes', { 'Roster.HeroCount': 3 }],
    [
      'Capabilities[8].Id "roster" is a duplicate capability id',
      { 'Capabilities.7': { Id: 'roster', Status: 'available', Code: null, Message: null } },
    ],
  ],
  {},
  demoRosterSnapshot(105).snapshot,
)
