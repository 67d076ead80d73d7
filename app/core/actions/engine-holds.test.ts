import assert from 'node:assert/strict'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { type TestContext, test } from 'node:test'
import { clearEngineHolds, type HoldPhases } from './engine-holds.ts'

const all = { gameplay: true, foregroundIdle: true, backgroundIdle: true }
const only = (phase: keyof HoldPhases) => ({
  gameplay: false,
  foregroundIdle: false,
  backgroundIdle: false,
  [phase]: true,
})

function profileWith(t: TestContext, files: Record<string, string>) {
  const profile = mkdtempSync(join(tmpdir(), 'corva-holds-'))
  t.after(() => rmSync(profile, { recursive: true }))
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(profile, name)), { recursive: true })
    writeFileSync(join(profile, name), text)
  }
  return {
    reset: (phases: HoldPhases) => clearEngineHolds({ profile, accountId: 42, ...phases }),
    read: (name: string) => readFileSync(join(profile, name), 'utf8'),
    names: (folder: string) => readdirSync(join(profile, folder)).sort(),
  }
}

const ledgers: [file: string, phase: keyof HoldPhases, before: string, after: string][] = [
  [
    'iron-twins/42.iron-twins-keys.json',
    'backgroundIdle',
    '{"day":739000,"window":0,"entries":[{"day":739000,"status":"pending","start":{"refillArmed":true}}]}',
    '{"day":739000,"window":2,"entries":[{"day":739000,"status":"retired","start":{"refillArmed":true}}]}',
  ],
  [
    'iron-twins/42.iron-twins-keys.json',
    'backgroundIdle',
    '{"day":739000,"window":0,"entries":[{"day":738999,"status":"unknown","background":{"refillArmed":true}}]}',
    '{"day":739000,"window":0,"entries":[{"day":738999,"status":"retired","background":{"refillArmed":true}}]}',
  ],
  [
    'doom-tower/42.doom-tower-blocks.json',
    'gameplay',
    '{"lossLatchedDay":7,"lossLatchedSession":"s","entries":[{"status":"pending"}],"at":638500000000000000123,"rate":0.50}',
    '{"lossLatchedDay":null,"lossLatchedSession":null,"entries":[{"status":"pending"}],"at":638500000000000000123,"rate":0.50}',
  ],
  [
    'doom-tower/42.doom-tower-blocks.json',
    'backgroundIdle',
    '{"lossLatchedDay":7,"entries":[{"status":"pending","runId":"r"}]}',
    '{"lossLatchedDay":7,"entries":[{"status":"retired","runId":null,"observedSpend":null,"completedDayId":null}]}',
  ],
  [
    'doom-tower/42.doom-tower-silver.json',
    'backgroundIdle',
    '{"entries":[{"status":"unknown","runId":"r","observedSpend":2,"completedDayId":null},{"status":"complete","runId":"q"}]}',
    '{"entries":[{"status":"retired","runId":null,"observedSpend":null,"completedDayId":null},{"status":"complete","runId":"q"}]}',
  ],
  ['doom-tower/42.doom-tower-rooms.json', 'gameplay', '{"rooms":[1,2]}', '{"rooms":[]}'],
  [
    'grim-forest/42.grim-forest-energy.json',
    'foregroundIdle',
    '{"entries":[{"status":"pending","observedSpend":1}]}',
    '{"entries":[{"status":"released","observedSpend":null}]}',
  ],
  [
    'grim-forest/42.grim-forest-holds.json',
    'gameplay',
    '{"bosses":[1],"uncertainHolds":[{}],"pendingFight":{}}',
    '{"bosses":[],"uncertainHolds":[],"pendingFight":{}}',
  ],
  [
    'grim-forest/42.grim-forest-holds.json',
    'foregroundIdle',
    '{"bosses":[1],"uncertainHolds":[{}],"pendingFight":{}}',
    '{"bosses":[1],"uncertainHolds":[{}],"pendingFight":null}',
  ],
  [
    'demon-lord/42.demon-lord-fights.json',
    'gameplay',
    '[{"Result":{"TargetMet":false}},{"Result":{"TargetMet":true},"HeldDifficulty":3},{"Result":{"TargetMet":true}},{"Result":null}]',
    '[{"Result":{"TargetMet":false},"HoldCleared":true},{"Result":{"TargetMet":true},"HeldDifficulty":3,"HoldCleared":true},{"Result":{"TargetMet":true}},{"Result":null}]',
  ],
  [
    'demon-lord/42.demon-lord-fights.json',
    'foregroundIdle',
    '[{"Result":null},{"Result":{"TargetMet":false}}]',
    '[{"Result":null,"Retired":true},{"Result":{"TargetMet":false}}]',
  ],
  [
    'classic-arena/42.refills.json',
    'foregroundIdle',
    '[{"status":"pending"},{"status":"confirmed"},7]',
    '[{"status":"retired"},{"status":"confirmed"},7]',
  ],
  [
    'cursed-city/42.attempts.json',
    'gameplay',
    '[{"skipped":true,"pending":true}]',
    '[{"skipped":false,"pending":true,"defeats":0,"dismissRequested":false}]',
  ],
  ['cursed-city/42.attempts.json', 'foregroundIdle', '[{"defeats":2}]', '[{"defeats":2,"pending":false}]'],
]

for (const [file, phase, before, after] of ledgers)
  test(`${phase} resets ${file} from ${before}`, t => {
    const other = file.replace('/42.', '/420.')
    const { reset, read } = profileWith(t, { [file]: before, [other]: before })
    reset({ gameplay: false, foregroundIdle: false, backgroundIdle: false })
    assert.equal(read(file), before)
    assert.deepEqual(reset(only(phase)), [])
    assert.equal(read(file), after)
    assert.equal(read(other), before)
  })

test('whole files that are left open go out of sight, and nothing else does', t => {
  const { reset, names } = profileWith(t, {
    'demon-lord/42.chest-3.attempt': '',
    'tag-arena/42.shop-a.json': '{"status":"pending"}',
    'tag-arena/42.shop-b.json': '{}',
    'tag-arena/42.shop-c.json': '{"status":"settled"}',
    'campaign/42.background.json': '{',
    'campaign/42.background.json.tmp': '',
    'campaign/7.background.json': '{}',
  })
  assert.deepEqual(reset(all), [])
  const uuid = /\.[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}\.retired$/
  const left = (folder: string) => names(folder).map(name => name.replace(uuid, ' retired'))
  assert.deepEqual(left('demon-lord'), ['42.chest-3.attempt retired'])
  assert.deepEqual(left('tag-arena'), ['42.shop-a.json retired', '42.shop-b.json retired', '42.shop-c.json'])
  assert.deepEqual(left('campaign'), [
    '42.background.json retired',
    '42.background.json.tmp retired',
    '7.background.json',
  ])
})

test('a damaged record is told and stays, a record without anything open keeps its bytes', t => {
  const silver = '{ "entries": [ { "status": "complete" } ] }'
  const { reset, read } = profileWith(t, {
    'demon-lord/42.demon-lord-fights.json': '[{',
    'doom-tower/42.doom-tower-silver.json': silver,
    'doom-tower/42.doom-tower-rooms.json': '{"rooms":[1]}',
  })
  const failures = reset(all)
  assert.equal(failures.length, 1)
  assert.match(failures[0]?.file ?? '', /42\.demon-lord-fights\.json$/)
  assert.equal(read('demon-lord/42.demon-lord-fights.json'), '[{')
  assert.equal(read('doom-tower/42.doom-tower-silver.json'), silver)
  assert.equal(read('doom-tower/42.doom-tower-rooms.json'), '{"rooms":[]}')
})
