import assert from 'node:assert/strict'
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { describe, mock, test } from 'node:test'
import { keepProgramsInside } from '../../../simulator/inner-programs.ts'
import type { ActionFault } from '../../../simulator/scenario.ts'
import { SPENDING_ACTIONS } from '../../shared/actions.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../shared/time.ts'
import { PayingAccounts, type Try } from './test-paying-accounts.ts'
import { payments } from './test-payments.ts'

mock.method(console, 'log', () => {})
keepProgramsInside()
// Nobody here has to wait for the disk.
mock.method(fs, 'fsyncSync', () => {})
syncBuiltinESMExports()

/** A Sunday, in the midst of everything that comes and goes by the hour. */
const START = Date.UTC(2026, 4, 31, 17, 10)

/** Something that happens while a payment is under way, or before the game shows it. */
interface Interruption {
  name: string
  /** What else goes wrong with the run that pays. */
  fault?: ActionFault
  /** How long a run may take. */
  deadlineMs?: number
  /** Nothing was paid, and nobody knows. */
  isUnpaid?: true
  /** The game shows what is gone before it shows what that has brought. */
  isPriceShown?: true
  /** How often the game is read; every second unless given. */
  readEveryMs?: number
  happen(play: PayingAccounts): Promise<void>
}

const interruptions: Interruption[] = [
  { name: 'nothing else', happen: play => play.letEnd() },
  { name: 'Stop and Start while it runs', happen: play => play.restartAccounts() },
  {
    name: 'Stop and Start right after it',
    async happen(play) {
      await play.letEnd()
      await play.restartAccounts()
    },
  },
  { name: 'the core is killed while it runs', happen: play => play.openAnotherCore({ isKilled: true }) },
  {
    name: 'the core is killed right after it',
    async happen(play) {
      await play.letEnd()
      await play.openAnotherCore({ isKilled: true })
    },
  },
  {
    name: 'Corvane is closed while it runs, and opened again',
    happen: play => play.openAnotherCore({ isKilled: false }),
  },
  { name: 'the engine dies before it reports', fault: { report: 'dies' }, happen: play => play.letEnd() },
  {
    name: 'the engine dies before it pays',
    fault: { report: 'dies', effect: 'none' },
    isUnpaid: true,
    happen: play => play.letEnd(),
  },
  {
    name: 'the engine never reports',
    fault: { report: 'never' },
    deadlineMs: MINUTE_MS,
    async happen(play) {
      play.time.pass(MINUTE_MS)
      await play.letEnd()
    },
  },
  {
    name: 'the games are started anew',
    async happen(play) {
      await play.letEnd()
      await play.restartGames()
    },
  },
  {
    name: 'the machine sleeps for most of two hours',
    async happen(play) {
      await play.letEnd()
      await play.look()
      // A token comes by itself meanwhile.
      play.time.sleep(110 * MINUTE_MS)
    },
  },
  {
    name: 'the clock is set ahead by an hour',
    async happen(play) {
      await play.letEnd()
      await play.look()
      play.time.setClock(HOUR_MS)
    },
  },
  {
    name: 'the clock is set back by an hour',
    async happen(play) {
      await play.letEnd()
      await play.look()
      play.time.setClock(-HOUR_MS)
    },
  },
  {
    name: 'Pause and Resume',
    async happen(play) {
      await play.letEnd()
      play.forAll(identity => play.core.routine.pause(identity))
      await play.look()
      play.forAll(identity => play.core.routine.resume(identity))
    },
  },
  {
    name: 'the price at once',
    isPriceShown: true,
    async happen(play) {
      await play.letEnd()
      play.showPrices()
    },
  },
  {
    name: 'rewards are claimed',
    async happen(play) {
      await play.letEnd()
      play.forAll(identity => play.core.manager.queueStart({ ...identity, action: 'quest-claim-all' }))
    },
  },
  {
    name: 'other work is paid for',
    async happen(play) {
      const { dungeonReplay, ironTwins } = play.core.settings
      const stages = [{ regionId: 206, difficultyId: 9, stageNumber: 20 }]
      for (const { accountId, action } of play.tries) {
        if (action !== 'dungeon-replay')
          dungeonReplay.update(accountId, { enabled: true, stages, dailyEnergyLimit: 48 })
        // Many keys would take all the energy that the dungeons may have.
        const purchaseSundayKeys = action !== 'dungeon-replay'
        if (action !== 'iron-twins') ironTwins.save(accountId, { enabled: true, purchaseSundayKeys })
      }
      await play.letEnd()
    },
  },
  {
    name: 'the games are read every half minute',
    readEveryMs: 32_000,
    async happen(play) {
      await play.letEnd()
      await play.look(5000)
    },
  },
]

test('each action that costs something has its row among the payments', () => {
  const paid = new Set(payments.map(({ action }) => action))
  assert.deepEqual(
    [...SPENDING_ACTIONS].filter(action => !paid.has(action)),
    [],
  )
})

// Side by side, because much of it is waiting for the games.
describe('what is paid is paid once, and work goes on', { concurrency: 4 }, () => {
  for (const { name, happen, isUnpaid, isPriceShown, readEveryMs, ...trouble } of interruptions)
    test(`when the game shows it 10 s late and ${name}`, async t => {
      const watched = payments.filter(one => !(isPriceShown && one.isOnlyPrice))
      const play = await PayingAccounts.open(watched, START, trouble)
      t.after(() => play.stop())
      await play.pay()
      await happen(play)
      if (!readEveryMs) for (const ms of [1000, 2000, 3000, 3000]) await play.look(ms)
      const again = play.tries.filter(({ paid }) => paid > 1).map(({ what }) => what)
      play.show()

      const isOver = ({ isDaily, isTriedOnce }: Try) => (isUnpaid ? isTriedOnce : isDaily) === true
      const held = await play.goOn(
        play.tries.filter(one => !isOver(one)),
        readEveryMs,
      )
      play.time.sleep(DAY_MS)
      held.push(...(await play.goOn(play.tries.filter(isOver), readEveryMs)))
      assert.deepEqual({ again, held }, { again: [], held: [] })
    })
})
