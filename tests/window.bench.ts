import { readFileSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { startTestGame, type TestGame } from '../simulator/test-game.ts'
import { Desk, processesNaming } from './support/corvane.ts'

const CLIENTS = 20
const CHANGES = 12
/** A battle takes five steps: still much less than in the real game. */
const STEP_MS = 3000
/** Until all accounts are at rest, or play */
const START_MS = 20_000
const REST_MS = 15_000
/** The page stays until its load has been read. */
const LINGER_MS = 5000
const DRAGGED_FRAMES = 300
const CLOCK_TICKS_PER_SECOND = 100
const GEMS = 4
/** So many gems tell the page that the accounts are to play. */
const PLAY = 500

interface Evidence {
  /** When each amount was first shown */
  seen: Record<number, number>
  longestTask: number
  lost: number
}

/**
 * The core and the real window beside twenty games, as the operator feels them: first all are at rest, then Corvane
 * plays all but the one that the operator looks at.
 */
export async function bench() {
  const game = await startTestGame({ clients: CLIENTS, scenario: { stepMs: STEP_MS } })
  const desk = new Desk()
  setGems(game, 0)
  try {
    const evidence = desk.inPage(watch, [], game.env) as Promise<Evidence>
    // It may fail long before it is asked for.
    evidence.catch(() => {})
    await wait(START_MS)
    const loadAtRest = watchLoad(desk)
    await wait(REST_MS)
    const atRest = loadAtRest()
    setGems(game, PLAY)
    await wait(START_MS)
    const loadAtPlay = watchLoad(desk)
    const changed = new Map<number, number>()
    for (let change = 1; change <= CHANGES; change++) {
      setGems(game, change)
      changed.set(change, Date.now())
      await wait(2000 + 130 * change)
    }
    const atPlay = loadAtPlay()
    const { seen, longestTask, lost } = await evidence
    const delays = [...changed].map(([change, at]) => (seen[change] ?? Number.POSITIVE_INFINITY) - at)
    return [
      { name: 'From a change in the game to the window, in seconds', ratio: Math.max(...delays) / 1000, atMost: 1.2 },
      { name: `Longest task of the page with ${CLIENTS} clients, in ms`, ratio: longestTask, atMost: 50 },
      {
        name: `Load of the page while ${CLIENTS - 1} of ${CLIENTS} accounts play, in % of a processor`,
        ratio: atPlay.page,
        atMost: 5,
      },
      { name: 'Load of the core while they play', ratio: atPlay.core, atMost: Number.POSITIVE_INFINITY },
      { name: 'Load of the page while they are at rest', ratio: atRest.page, atMost: Number.POSITIVE_INFINITY },
      { name: 'Load of the core while they are at rest', ratio: atRest.core, atMost: Number.POSITIVE_INFINITY },
      { name: 'The same, as a multiple of its load while they play', ratio: atRest.core / atPlay.core, atMost: 1.2 },
      { name: 'Resident memory of the core after both, in MB', ratio: atPlay.coreMegabytes, atMost: 250 },
      {
        name: `Frames of ${DRAGGED_FRAMES} in which a dragged row did not move with the pointer`,
        ratio: lost,
        atMost: 0,
      },
    ]
  } finally {
    await desk.clear()
    await game.stop()
  }
}

/** The first account has so many gems from now on. */
function setGems(game: TestGame, amount: number): void {
  game.change({ accounts: { 70001: { stock: { [GEMS]: amount } } } })
}

/** Runs in the page: drags the first area of an account that plays down its board and back again. */
const drag = `
  const first = () => document.querySelector('[aria-label="Activity priority"] .drag-grip:enabled')
  const idle = first()
  document.querySelectorAll('[role="tab"]')[1].click()
  while (!first() || first() === idle) await pause(100)
  const grip = first()
  const row = grip.closest('li')
  const top = () => row.getBoundingClientRect().top
  let y = top() + 20
  const point = type =>
    grip.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1, isPrimary: true, clientY: y }))
  point('pointerdown')
  const held = y - top()
  let lost = 0
  for (let frame = 0; frame < ${DRAGGED_FRAMES}; frame++) {
    y += frame < ${DRAGGED_FRAMES / 2} ? 3 : -3
    point('pointermove')
    await new Promise(requestAnimationFrame)
    if (Math.abs(y - top() - held) > 1) lost++
  }
  point('pointerup')`

/** Runs in the page: notes when each new amount stands in the first account's card. */
const watch = `
  const pause = ms => new Promise(resolve => setTimeout(resolve, ms))
  const gems = () => [...document.querySelectorAll('*')].find(e => !e.children.length && e.textContent === 'Gems: 0')
  while (!gems()) await pause(100)
  const amount = gems()
  const clients = async () => (await api.getObservation()).clients.filter(client => client.result?.ok)
  while ((await clients()).length < ${CLIENTS}) await pause(100)
  const accounts = (await clients()).map(({ pid, sessionId, result }) => {
    return { pid, sessionId, accountId: result.snapshot.state.Account.AccountId }
  })
  for (const identity of accounts) await api.setAccountBotRunning(identity, true)
  while (amount.textContent !== 'Gems: ${PLAY}') await pause(100)
  for (const identity of accounts.slice(1)) {
    const policy = await api.getDailyPolicy(identity)
    await api.saveDailyPolicy(identity, { ...policy, dailyQuestsEnabled: true })
    await api.saveTagArenaSettings(identity.accountId, { enabled: true })
  }
  document.querySelector('.ticker').click()
  await pause(3000)
  let longestTask = 0
  new PerformanceObserver(list => {
    for (const { duration } of list.getEntries()) longestTask = Math.max(longestTask, duration)
  }).observe({ type: 'longtask' })
  const seen = {}
  await new Promise(done => {
    const note = () => {
      seen[amount.textContent.split(' ')[1]] ??= Date.now()
      if (seen[${CHANGES}]) done()
    }
    new MutationObserver(note).observe(amount, { characterData: true, childList: true, subtree: true })
  })
  await pause(${LINGER_MS})
  ${drag}
  return { seen, longestTask, lost }`

interface Load {
  /** In percent of one processor */
  core: number
  page: number
  /** What the core takes at the end */
  coreMegabytes: number
}

/** Begins to watch the core and the page; the answer tells what they have taken since. */
function watchLoad(desk: Desk): () => Load {
  const startedAt = performance.now()
  const core = processesOf(desk, 'app/core/main.ts')
  const pages = processesOf(desk, '--type=renderer')
  const coreTime = timeOf(core)
  const pageTime = timeOf(pages)
  return () => {
    const percent = (seconds: number) => (100_000 * seconds) / (performance.now() - startedAt)
    return {
      core: percent(timeOf(core) - coreTime),
      page: percent(timeOf(pages) - pageTime),
      coreMegabytes: core.reduce((sum, pid) => sum + residentMegabytes(pid), 0),
    }
  }
}

function processesOf(desk: Desk, argument: string): number[] {
  return processesNaming(desk.folder).filter(pid => readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(argument))
}

/** Processor time in seconds that the processes have taken so far */
function timeOf(pids: number[]): number {
  return pids.reduce((sum, pid) => {
    const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]?.split(' ') ?? []
    return sum + (Number(fields[11]) + Number(fields[12])) / CLOCK_TICKS_PER_SECOND
  }, 0)
}

function residentMegabytes(pid: number): number {
  return Number(/^VmRSS:\s+(\d+) kB$/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]) / 1024
}
