import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActionOutcome, ActionRun } from '../../shared/action-runs.ts'
import { describeRun, isNoOpRun, lastOutcomeLine } from './run-narration.ts'

function run(parts: Partial<ActionRun>): ActionRun {
  return { action: 'gem-mine', status: 'succeeded', output: '', ...parts } as ActionRun
}

const notVerified = 'Command did not verify success. Check the game state in game; nothing was retried.'
const uncertain =
  'Uncertain outcome. Account 7 keeps running; gem-mine is held until a fresh read reconciles it. Nothing is retried or replayed.'
const bastion = (outcome: string) =>
  `game-readback: operation=classic-arena-bastion outcome=${outcome} reads=1 discarded=0 elapsedMs=5`
const forest = (code: string, status = 'held') =>
  `grim-forest: status=${status} action=none code=${code} account=1 difficulty=- slot=- rotation=- energy=- spentToday=- finish=- result=- bossHeld=false`

function failure(action: ActionRun['action'], code: string, message: string): ActionOutcome {
  return { action, error: { code, message } }
}

const stories: Record<string, [run: Partial<ActionRun>, sentence: string]> = {
  'a run that has said nothing yet': [{ status: 'running' }, 'Awaiting result'],
  'a run that closed the offers without a word': [{ action: 'close-offers' }, 'Closed the offers in Raid.'],
  'a run that never said anything': [{ output: '\n --- \n' }, 'No result details recorded'],
  'a line that no narrator knows': [{ output: '\nfirst\r\n  Something new. \r\n' }, 'Something new.'],
  'a line above frames and fixed sentences': [
    {
      status: 'uncertain',
      output: `loyalty: deferred\ndesktop-action: outcome|{}\nsummary|{}\n${notVerified}\n${uncertain}`,
    },
    'Loyalty reward deferred. · Unverified outcome recorded',
  ],
  'a return to the Bastion, told by the last of its lines': [
    { output: `${bastion('TimedOut')}\n${bastion('Ready')}\naction-host: done` },
    'Returned to Bastion after checking Classic Arena.',
  ],
  'a run that executed nothing': [
    { status: 'not-executed', output: 'gem-mine: deferred' },
    'Not executed. Gem mine collection deferred.',
  ],
  'an error that is only its code': [{ outcome: failure('gem-mine', 'NO_GEMS', 'NO_GEMS: NO_GEMS') }, 'NO_GEMS'],
  'an error that a narrator knows': [
    {
      outcome: failure(
        'classic-arena-farm',
        'CLASSIC_ARENA_UNSUBMITTED',
        'Foreground context QuestsDialogContext is active; reward navigation is deferred',
      ),
    },
    'Waiting for the Quests menu to close. (CLASSIC_ARENA_UNSUBMITTED)',
  ],
  'a key of the Demon Lord': [
    {
      outcome: {
        action: 'demon-lord-daily',
        result: { difficulty: 5, keysSpent: 1, damage: 900, target: 950, targetMet: false },
      },
    },
    'Demon Lord spent one key and dealt 900. Target 950 missed. Further keys held.',
  ],
  'purchases in the Market': [
    {
      outcome: {
        action: 'market-shards',
        result: { state: 'settled', revision: '9', mystery: 2, ancient: 1, silver: 700 },
      },
    },
    'Bought 2 Mystery Shards and 1 Ancient Shard for 700 Silver.',
  ],
  'one purchase of an older journal': [
    { outcome: { action: 'market-shards', result: { state: 'bought', kind: 2, silver: 700 } } },
    'Bought one Ancient Shard for 700 Silver.',
  ],
  'a Grim Forest run that was held': [
    {
      action: 'grim-forest-daily',
      status: 'not-executed',
      output: `WAIT: not read\n\nWAIT: the map is closed\n\n${forest('WAIT')}\nlast words`,
    },
    'The map is closed. (WAIT)',
  ],
  'a Grim Forest run in doubt, told by its error': [
    {
      action: 'grim-forest-daily',
      status: 'uncertain',
      output: forest('WAIT', 'uncertain'),
      outcome: failure('grim-forest-daily', 'WAIT', 'WAIT: no answer'),
    },
    'No answer. (WAIT) · Unverified outcome recorded',
  ],
  'a Grim Forest run whose error is another': [
    {
      action: 'grim-forest-daily',
      status: 'not-executed',
      output: forest('WAIT'),
      outcome: failure('grim-forest-daily', 'LOST', 'connection closed'),
    },
    'LOST: connection closed',
  ],
}

for (const [name, [parts, sentence]] of Object.entries(stories))
  test(`tells ${name}`, () => assert.equal(describeRun(run(parts)), sentence))

const gear = (parts: Partial<ActionRun>) => ({ action: 'post-fight-gear-sell' as const, ...parts })
const soldNothing: ActionOutcome = {
  action: 'post-fight-gear-sell',
  result: { state: 'kept-all', examined: 1, sold: 0, kept: 1, silverEarned: 0, silverBalance: 5 },
}

const runs: [run: Partial<ActionRun>, changedNothing: boolean][] = [
  [{ output: 'multibattle-rewards: idle/no-op run=a' }, true],
  [{ output: 'multibattle-rewards: idle/no-ops' }, false],
  [{ output: 'cursed-city: status=noop Nothing to do.' }, true],
  [{ output: 'gem-mine: settled collected=0' }, true],
  [{ output: 'gem-mine: settled collected=0', status: 'uncertain' }, false],
  [{ output: 'tag-arena-weekly: deferred amount=0' }, true],
  [{ output: 'shop-rewards: settled claims=0 () unsupported=none remaining=0' }, true],
  [{ output: 'shop-rewards: settled claims=0 () unsupported=1 remaining=0' }, false],
  [{ output: 'playtime-rewards: settled claims=0 (regular=0 plarium=0) remaining=2' }, false],
  [{ output: 'playtime-rewards: settled claims=0 (regular=0 plarium=0) remaining=0' }, true],
  [{ output: 'playtime-rewards: settled claims=0 (nothing claimable)' }, true],
  [gear({ output: 'post-fight-gear: state=paused' }), true],
  [gear({ output: 'post-fight-gear: state=sold' }), false],
  [gear({ outcome: soldNothing }), true],
  [gear({ outcome: soldNothing, summaries: [{ at: '', kind: 'post-fight-gear', state: 'sold' }] }), false],
]

for (const [parts, changedNothing] of runs)
  test(`${JSON.stringify(parts)} changed ${changedNothing ? 'nothing' : 'something'}`, () =>
    assert.equal(isNoOpRun(run(parts)), changedNothing))

test('reads a run once, and again only when its output has changed', () => {
  const growing = run({ output: 'one' })
  assert.equal(lastOutcomeLine(growing), 'one')
  growing.output = 'two'
  assert.equal(lastOutcomeLine(growing), 'two')
})
