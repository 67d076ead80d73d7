import { resource } from '../../app/shared/resources.ts'
import { MINUTE } from '../game/clock.ts'
import type { Run } from './run.ts'

/** The mine yields a gem every so often, up to a full load. */
const GEM_EVERY = 90 * MINUTE
const FULL_LOAD = 15

export async function collectGemMine(run: Run): Promise<void> {
  await run.pass()
  const { account, now } = run
  const gems = Math.min(FULL_LOAD, Math.floor((now - account.gemMineEmptiedAt) / GEM_EVERY))
  if (gems > 0) account.gemMineEmptiedAt = now
  account.stock.gain(resource.gem, gems, now)
  run.print(`gem-mine: settled collected=${gems}`)
}
