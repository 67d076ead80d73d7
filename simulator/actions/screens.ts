import { HOME } from '../game/game.ts'
import type { Run } from './run.ts'

export async function returnToBastion(run: Run): Promise<void> {
  await run.pass()
  run.client.screens = HOME
}
