import { readFileSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { startTestGame, type TestGame } from '../simulator/test-game.ts'
import { Desk, processesNaming } from './support/corvane.ts'

const CLIENTS = 20
const CHANGES = 12
/** A battle takes five steps: still much less than in the real game. */
const STEP_MS = 3000
/** Until all accounts play */
const START_MS = 20_000
/** The page stays until its load has been read. */
const LINGER_MS = 5000
const DRAGGED_FRAMES = 300
const CLOCK_TICKS_PER_SECOND = 100
const GEMS = 4

interface Evidence {
  /** When each amount was first shown */
  seen: Record<number, number>
  longestTask: number
  lost: number
}

/** The real window beside twenty games, nineteen of which Corvane plays, as the operator feels it. */
export async function bench() {
  const game = await startTestGame({ clients: CLIENTS, scenario: { stepMs: STEP_MS } })
  const desk = new Desk()
  setGems(game, 0)
  try {
    const evidence = desk.inPage(watch, [], game.env) as Promise<Evidence>
    // It may fail long before it is asked for.
    evidence.catch(() => {})
    await wait(START_MS)
    const before = pageTimes(desk)
    const changed = new Map<number, number>()
    const started = performance.now()
    for (let change = 1; change <= CHANGES; change++) {
      setGems(game, change)
      changed.set(change, Date.now())
      await wait(2000 + 130 * change)
    }
    const load = spentSince(before, pageTimes(desk)) / ((performance.now() - started) / 1000)
    const { seen, longestTask, lost } = await evidence
    const delays = [...changed].map(([change, at]) => (seen[change] ?? Number.POSITIVE_INFINITY) - at)
    return [
      { name: 'From a change in the game to the window, in seconds', ratio: Math.max(...delays) / 1000, atMost: 1.2 },
      { name: `Longest task of the page with ${CLIENTS} clients, in ms`, ratio: longestTask, atMost: 50 },
      { name: `Load of the page with ${CLIENTS} clients, in % of a core`, ratio: load * 100, atMost: 5 },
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
  for (const { pid, sessionId, result } of (await api.getObservation()).clients) {
    const identity = { pid, sessionId, accountId: result.snapshot.state.Account.AccountId }
    if (identity.accountId === 70001) continue
    const policy = await api.getDailyPolicy(identity)
    await api.saveDailyPolicy(identity, { ...policy, dailyQuestsEnabled: true })
    await api.saveTagArenaSettings(identity.accountId, { enabled: true })
    await api.setAccountBotRunning(identity, true)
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

/** Processor time in seconds that each of the page's processes has taken so far. */
function pageTimes(desk: Desk): Map<number, number> {
  const pages = processesNaming(desk.folder).filter(pid =>
    readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes('--type=renderer'),
  )
  return new Map(
    pages.map(pid => {
      const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]?.split(' ') ?? []
      return [pid, (Number(fields[11]) + Number(fields[12])) / CLOCK_TICKS_PER_SECOND]
    }),
  )
}

function spentSince(before: Map<number, number>, now: Map<number, number>): number {
  return [...now].reduce((sum, [pid, seconds]) => sum + seconds - (before.get(pid) ?? 0), 0)
}
