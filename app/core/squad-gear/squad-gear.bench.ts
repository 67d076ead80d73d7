/*
 * Measures how long the import of a very large presets file holds up the event loop, and what a
 * gear block costs compared with one look at a file's status. The squads are written to a
 * temporary folder, imported through the store and assigned to two areas before the questions are
 * timed. Each result pairs a measured value with its limit.
 */
import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { ActionName } from '../../shared/actions.ts'
import { watchEventLoop } from '../engine/test-event-loop.ts'
import { statKey } from '../files/file-cache.ts'
import { createActionSquads } from './action-squads.ts'
import { SquadGearAreas } from './squad-gear-areas.ts'
import { SquadGearStore } from './squad-gear-catalog.ts'
import { putJson } from './test-presets.ts'

/**
 * With 17 members and 9 slots each, the squads hold 1,530,000 items.
 */
const SQUADS = 10_000
const MEMBERS = 17
const ROUNDS = 20_000
const SLOTS = ['weapon', 'helmet', 'shield', 'gloves', 'clothes', 'boots', 'ring', 'cloak', 'banner']
const account = { accountId: 100_007, helperAccountKey: null }

/** The largest file of presets that there can be, and the questions that the routine then asks at every scan. */
export async function bench() {
  const root = mkdtempSync(join(tmpdir(), 'corva-bench-'))
  const file = join(root, 'RSL-Xtender/squads.json')
  putJson(file, {
    [account.accountId]: { version: 1, squads: Array.from({ length: SQUADS }, (_, n) => largeSquad(n)) },
  })
  const megabytes = Math.round(statSync(file).size / 1024 ** 2)
  const store = new SquadGearStore(root, { roaming: root, local: root })
  const watched = watchEventLoop()
  const { squads } = await store.sync(account, 'xtender', null)
  const longestBlock = watched()

  const areas = new SquadGearAreas(root)
  // The last squad is assigned, so a search from the front would have to walk the whole list.
  const assigned = { teamId: null, squadId: squads.at(-1)?.id ?? null, liveScope: 'tags' }
  for (const area of ['demon-lord', 'classic-arena']) areas.save(account.accountId, area, assigned)
  const { squadGearBlock } = createActionSquads({ catalog: store, areas, selectedTags: () => [] })
  const ask = (action: ActionName) => squadGearBlock(account.accountId, { action })
  // One round asks two questions, which is why the total is halved in the result.
  const question = timeOf(() => {
    ask('demon-lord-fight')
    ask('classic-arena-farm')
  })
  const status = timeOf(() => statKey(file))
  rmSync(root, { recursive: true })
  return [
    {
      name: `Longest block of the event loop while ${megabytes} MB of presets are imported, in ms`,
      ratio: longestBlock,
      atMost: 50,
    },
    { name: 'A gear block, in looks at the status of a file', ratio: question / 2 / status, atMost: 5 },
  ]
}

function largeSquad(number: number) {
  const members = Array.from({ length: MEMBERS }, (_, index) => {
    // IDs run on from squad to squad: squad 0 ends at 1,000,016 and squad 1 starts at 1,000,017.
    // Ten times that plus the slot's place, 0 to 8, keeps item IDs distinct.
    const heroId = 1_000_000 + number * MEMBERS + index
    return { champ_id: heroId, items: Object.fromEntries(SLOTS.map((slot, place) => [slot, heroId * 10 + place])) }
  })
  return { id: `squad-${number}`, name: `Squad ${number}`, category: 'Arena', members }
}

/**
 * Answers the total of all rounds; as both timings use the same number of rounds, their ratio
 * needs no average.
 */
function timeOf(work: () => void): number {
  const start = performance.now()
  for (let round = 0; round < ROUNDS; round++) work()
  return performance.now() - start
}
