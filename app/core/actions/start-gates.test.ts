import assert from 'node:assert/strict'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { after, mock, test } from 'node:test'
import type { ActionRequest } from '../../shared/action-request.ts'
import type { ActionName } from '../../shared/actions.ts'
import { classicArenaDefaults } from '../../shared/settings/classic-arena.ts'
import { dailyPolicyDefaults } from '../../shared/settings/daily-policy.ts'
import { squads, startTestActions, until } from './test-actions.ts'

mock.method(console, 'log', () => {})

let squadBlock: string | null = null
const core = await startTestActions(
  { clients: 3, scenario: { clients: { 7003: { account: 70_001 } } } },
  { squads: { ...squads, squadGearBlock: () => squadBlock } },
)
const { clock, game, manager, settings, request, identity, observe, startAccount } = core
after(() => core.stop())

const glyphPolicy = { gearLevel: 8 as const, materialIds: [7011] }
const quests = { ...dailyPolicyDefaults, dailyQuestsEnabled: true }
const savePolicy = (policy: object) => settings.dailyPolicy.save(70_001, { ...quests, ...policy })

async function show(...screens: string[]) {
  game.change({ clients: { 7001: { screens } } })
  await observe()
}

/** In the order of the gates: what was arranged for one still stands for those after it. */
const cases: [
  why: string,
  refusal: string,
  arrange: () => unknown,
  action?: ActionName,
  members?: Partial<ActionRequest>,
][] = [
  ['nothing is started', 'BOT_STOPPED: Press Start in the header before running game actions.', () => {}],
  ['another account is started', 'BOT_ACCOUNT_STOPPED: Start this account from its tab.', () => startAccount(7002)],
  [
    'the account is paused, however old its read',
    'ACTION_ACCOUNT_PAUSED: Account 70001 is paused; resume it before new game actions.',
    () => {
      startAccount(7003)
      manager.accounts.pause(70_001, { pid: 7003, sessionId: identity(7003).sessionId, since: 'now' })
      clock.error = 90_000
    },
  ],
  [
    'its read is older than a minute',
    'ACTION_IDENTITY_UNAVAILABLE: Wait for a fresh account/session read.',
    () => manager.accounts.resume(70_001),
  ],
  [
    'its read is from the future',
    'ACTION_IDENTITY_UNAVAILABLE: Wait for a fresh account/session read.',
    () => {
      clock.error = -90_000
    },
  ],
  [
    'the account is started on another client',
    'BOT_ACCOUNT_STOPPED: Start this account from its tab.',
    () => {
      clock.error = 0
    },
  ],
  [
    'Daily quests are off',
    'ACCESSORY_UPGRADE_POLICY_CHANGED: Enable Daily quests in Run order.',
    () => {
      manager.bot.setAccountRunning(identity(7003), false)
      startAccount()
    },
    'artifact-upgrade',
    { questId: 7, accessoryUpgrade: true },
  ],
  [
    'gear ascension is off',
    'GEAR_ASCENSION_POLICY_CHANGED: Enable Daily quests and the Advanced gear ascension quest.',
    () => savePolicy({}),
    'gear-ascension',
    { questId: 7 },
  ],
  [
    'other Glyphs are chosen',
    'GLYPH_POLICY_CHANGED: The enabled Daily policy and exact Glyph selection are required.',
    () => savePolicy({ glyphEnabled: true, glyphPolicy: { ...glyphPolicy, gearLevel: 4 } }),
    'glyph-apply',
    { questId: 7, glyphPolicy },
  ],
  [
    'a Live Arena match is played',
    'ACTION_LIVE_ARENA_ACTIVE: Wait for the foreground Live Arena match to clear.',
    () => show('LiveArenaDraftDialogContext'),
  ],
  [
    'the Live Arena is open',
    'ACTION_LIVE_ARENA_LOBBY: Return to Bastion before starting Classic or Tag Team Arena.',
    () => show('LiveArenaDialogContext'),
    'classic-arena-farm',
    { arenaPolicy: classicArenaDefaults },
  ],
  [
    'its squad is missing',
    'SQUAD_GEAR_MISSING: Choose another.',
    () => {
      squadBlock = 'SQUAD_GEAR_MISSING: Choose another.'
    },
  ],
  [
    'its team cannot be read',
    'CAMPAIGN_TEAM_UNAVAILABLE: Saved Campaign team for account 70001 is unreadable (Unexpected end of JSON input).',
    () => {
      squadBlock = null
      mkdirSync(dirname(settings.campaignTeam.file(70_001)), { recursive: true })
      writeFileSync(settings.campaignTeam.file(70_001), '')
    },
    'campaign-daily',
  ],
  [
    'the engine just failed to take hold of the game',
    'CHANNEL_BUSY: Another helper has it.',
    async () => {
      game.spoil({ channel: { code: 'CHANNEL_BUSY', message: 'Another helper has it.' } })
      assert.equal((await core.run('gem-mine')).status, 'not-executed')
    },
  ],
  [
    'a command is running',
    'ACTION_ACCOUNT_BUSY: A command is already running for this account/client.',
    async () => {
      core.stopAccount()
      await until(() => !manager.isBusy(7001, 70_001))
      startAccount()
      game.spoil({ report: 'never' })
      await core.begin('gem-mine')
    },
  ],
  [
    'a command was cut off and the game was not read since',
    'ACTION_RESTART_READ_PENDING: Wait for a game observation captured after Stop.',
    async () => {
      core.stopAccount()
      await until(() => !manager.isBusy(7001, 70_001))
      startAccount()
    },
  ],
]
for (const [why, refusal, arrange, action = 'gem-mine', members] of cases)
  test(`no command is sent when ${why}`, async () => {
    await arrange()
    assert.throws(() => manager.start(request(action, members)), { message: refusal })
  })

test('a game of another build than the engine knows takes no command, and fixtures never do', () => {
  writeFileSync(join(dirname(core.exe), 'layouts', 'raid-action-profile.sha256'), `${'0'.repeat(64)}\n`)
  const other = core.open()
  other.bot.setAccountRunning(identity(), true)
  assert.throws(() => other.start(request('gem-mine')), {
    message: 'ACTION_BUILD_UNADMITTED: The observed Raid build differs from the deployed action profile.',
  })
  assert.throws(() => core.open({ demo: true }).start(request('gem-mine')), {
    message: 'ACTION_DEMO_DISABLED: Fixture mode never executes game commands.',
  })
})
