import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as next } from 'node:timers/promises'
import { DAY_MS } from '../../shared/time.ts'
import { encode } from '../../shell/plain-data.ts'
import { watchEventLoop } from '../engine/test-event-loop.ts'
import { ActionJournal } from './action-journal.ts'
import { OutputLines } from './output-lines.ts'
import { testRun } from './test-runs.ts'

const ACCOUNTS = 20
const ROWS = 300
const RUNS = 5
const LINE = 'summary of one more "turn" of the battle: nothing that anybody would read twice'
const OUTPUT = `${LINE}\n`.repeat(1000).slice(0, 64_000)

/** Twenty accounts that act all the time, each with a full day behind it. */
export async function bench() {
  const profile = mkdtempSync(join(tmpdir(), 'corva-journal-bench-'))
  const dir = join(profile, 'desktop-actions')
  mkdirSync(dir)
  const start = Date.now()
  const timeOf = (index: number) => new Date(start - DAY_MS + (index + 1) * (DAY_MS / ROWS)).toISOString()
  for (let accountId = 1; accountId <= ACCOUNTS; accountId++) {
    const rows = Array.from({ length: ROWS }, (_, index) =>
      testRun({ accountId, status: 'succeeded', startedAt: timeOf(index), finishedAt: timeOf(index), output: OUTPUT }),
    )
    writeFileSync(join(dir, `${accountId}.json`), JSON.stringify(rows))
  }
  const clock = { now: start }
  const journal = new ActionJournal({ file: join(profile, 'none.json'), dir, clock: () => clock.now })
  const longestBlock = await play(journal, clock)
  rmSync(profile, { recursive: true })
  return [
    { name: `Longest block by the journals of ${ACCOUNTS} accounts that act, in ms`, ratio: longestBlock, atMost: 20 },
  ]
}

/** A window opens and follows; each account acts in turn; rows of the day before go to the archive. */
async function play(journal: ActionJournal, clock: { now: number }): Promise<number> {
  await next()
  const longestBlock = watchEventLoop()
  let version: number | null = null
  for (let isTold = false; !isTold; await next()) {
    const part = journal.snapshot(version)
    encode(part)
    version = part.version
    isTold = !('more' in part)
  }
  for (let run = 0; run < RUNS * ACCOUNTS; run++) {
    const row = testRun({ accountId: (run % ACCOUNTS) + 1, startedAt: new Date(clock.now).toISOString() })
    await journal.append(row)
    const lines = new OutputLines(row)
    for (let line = 0; line < 1000; line++) {
      lines.absorb({ from: 'stdout', text: `${LINE}\n`, line: LINE })
      journal.record(row)
      if (line % 100 === 0) await next()
    }
    await journal.store(Object.assign(row, { status: 'succeeded', finishedAt: row.startedAt }))
    await next()
    journal.sessionRunsOf(row.accountId)
    const news = journal.snapshot(version)
    encode(news)
    version = news.version
    await next()
    clock.now += DAY_MS / ROWS / ACCOUNTS
  }
  return longestBlock()
}
