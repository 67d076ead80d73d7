import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { AppWindow, Rectangle } from '../../shell/platform.ts'
import { MiniMode, stripBounds } from './mini-mode.ts'

const box = (x: number, y: number, width: number, height: number): Rectangle => ({ x, y, width, height })
const screen = box(0, 0, 1920, 1040)

for (const [name, normal, workArea, maximized, strip] of [
  ['maximized', box(100, 50, 1440, 960), screen, true, box(100, 0, 360, 1040)],
  ['not maximized', box(1700, 200, 1440, 960), screen, false, box(1560, 80, 360, 960)],
  ['on a narrow screen', box(10, 0, 300, 500), box(0, 0, 320, 600), false, box(0, 0, 320, 500)],
] as const)
  test(`the strip of a window ${name}`, () => {
    assert.deepEqual(stripBounds(normal, workArea, maximized), strip)
  })

test('a window comes back as it was, however often it is asked', async () => {
  const normal = box(100, 50, 1440, 960)
  const state = { bounds: normal, maximized: true }
  const window = {
    destroyed: false,
    isMaximized: async () => state.maximized,
    bounds: async () => state.bounds,
    workArea: async () => screen,
    setBounds: async (bounds: Rectangle) => void Object.assign(state, { bounds }),
    maximize: async () => void Object.assign(state, { maximized: true }),
    unmaximize: async () => void Object.assign(state, { maximized: false }),
  } as unknown as AppWindow
  const miniMode = new MiniMode()
  await Promise.all([miniMode.set(window, true), miniMode.set(window, true)])
  assert.deepEqual(state, { bounds: box(100, 0, 360, 1040), maximized: false })
  await Promise.all([miniMode.set(window, false), miniMode.set(window, false)])
  assert.deepEqual(state, { bounds: normal, maximized: true })
  assert.throws(() => miniMode.set(window, 1), { message: 'Mini mode state must be boolean.' })
  assert.throws(() => miniMode.set(null, true), { message: 'Workspace window unavailable.' })
})
