import { readFile } from 'node:fs/promises'
import type { AppWindow, Shell } from '../../shell/platform.ts'

/** How many fixture clients the window is walked through with, one after the other. */
const DEMO_CLIENT_COUNTS = [0, 1, 5]

interface Options {
  shell: Pick<Shell, 'quit' | 'exitCode'>
  window: Pick<AppWindow, 'loaded' | 'run' | 'onPageError'>
  demo: boolean
  setDemoClientCount: (count: number) => void
}

/** Presses everything that the window offers; any error of the page fails the run. */
export async function runSmokeDriver({ shell, window, demo, setDemoClientCount }: Options): Promise<void> {
  const errors: string[] = []
  let pressed = 0
  window.onPageError(text => errors.push(text))
  try {
    await window.loaded
    const walk = await readFile(new URL('smoke-walk.js', import.meta.url), 'utf8')
    for (const count of demo ? DEMO_CLIENT_COUNTS : [null]) {
      if (count !== null) setDemoClientCount(count)
      pressed += Number(await window.run(`${walk}\nreturn walk()`))
    }
  } catch (error) {
    errors.push(String(error))
  }
  console.log(`SMOKE_RESULT ${JSON.stringify({ pressed, errors })}`)
  if (errors.length) shell.exitCode = 1
  shell.quit()
}
