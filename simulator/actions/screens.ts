import { BASTION } from '../game/game.ts'
import type { Run } from './run.ts'

/** Leaves whatever is open, offers included. */
export async function returnToBastion(run: Run): Promise<void> {
  await run.pass()
  run.client.screens = BASTION
}
