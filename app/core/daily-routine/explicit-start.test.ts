import assert from 'node:assert/strict'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { after, before, test } from 'node:test'
import { startTestRoutine } from './test-routine.ts'

const ACCOUNT = 70_001

let play: Awaited<ReturnType<typeof startTestRoutine>>
before(async () => {
  play = await startTestRoutine()
})
after(() => play.stop())

/** Each comes on top of those before it. */
const steps: [what: string, change: () => void, refusal: RegExp][] = [
  ['no account is started', () => {}, /^BOT_STOPPED/],
  ['it was never resumed', () => play.manager.bot.setRunning(true), /^DAILY_ROUTINE_RESUME_REQUIRED/],
  ['every area is off', () => play.startAccount(), /^DAILY_ROUTINE_POLICY_DISABLED/],
  [
    'the file of the only area is broken',
    () => {
      const file = play.settings.factionWars.file(ACCOUNT)
      mkdirSync(dirname(file), { recursive: true })
      writeFileSync(file, '{')
    },
    /^DAILY_ROUTINE_FACTION_WARS_POLICY_UNAVAILABLE/,
  ],
  [
    'nothing can be done',
    () => {
      const { dungeonReplay } = play.settings
      dungeonReplay.save(ACCOUNT, { ...dungeonReplay.settings(ACCOUNT), enabled: true })
    },
    /^DAILY_ROUTINE_NO_SUPPORTED_WORK/,
  ],
  ['it is paused', () => play.routine.pause(play.identity()), /^DAILY_ROUTINE_PAUSED/],
]

for (const [what, change, refusal] of steps)
  test(`a start is refused while ${what}`, () => {
    change()
    assert.throws(
      () => play.routine.start(play.identity()),
      ({ message }: Error) => refusal.test(message),
    )
  })

test('a start that names no client properly is refused first', () => {
  assert.throws(() => play.routine.start({ pid: 7001 }), /exactly \{pid, sessionId, accountId\}/)
})

test('after an update that the engine does not know, the status says what holds the account', async () => {
  const holds = () => play.status().operationHolds.map(({ kind }) => kind)
  assert.deepEqual(holds(), [])
  const set = { 'state.GameAssemblySha256': '0'.repeat(64) }
  play.game.change({ clients: { 7001: { answers: { state: { set } } } } })
  await play.observe()
  assert.deepEqual(holds(), ['build'])
})
