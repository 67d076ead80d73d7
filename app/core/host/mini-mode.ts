import type { AppWindow, Rectangle } from '../../shell/platform.ts'
import { fitInto } from '../../shell/rectangle.ts'

const STRIP_WIDTH = 360

interface Before {
  /** The window's normal bounds when mini mode began. */
  bounds: Rectangle
  maximized: boolean
}

/** Shrinks the window to a narrow strip and back. Each window takes its changes one after the other. */
export class MiniMode {
  readonly #before = new WeakMap<AppWindow, Before>()
  readonly #last = new WeakMap<AppWindow, Promise<void>>()

  set(window: AppWindow | null, active: unknown): Promise<void> {
    if (typeof active !== 'boolean') throw new Error('Mini mode state must be boolean.')
    if (!window || window.destroyed) throw new Error('Workspace window unavailable.')
    const change = (this.#last.get(window) ?? Promise.resolve())
      .catch(() => {})
      .then(() => (active ? this.#shrink(window) : this.#restore(window)))
    this.#last.set(window, change)
    return change
  }

  async #shrink(window: AppWindow): Promise<void> {
    if (this.#before.has(window)) return
    const [maximized, workArea] = await Promise.all([window.isMaximized(), window.workArea()])
    await window.unmaximize()
    const bounds = await window.bounds()
    await window.setBounds(stripBounds(bounds, workArea, maximized))
    this.#before.set(window, { bounds, maximized })
  }

  async #restore(window: AppWindow): Promise<void> {
    const before = this.#before.get(window)
    if (!before) return
    await window.unmaximize()
    await window.setBounds(before.bounds)
    if (before.maximized) await window.maximize()
    this.#before.delete(window)
  }
}

/** The strip keeps the window's left and top edges, pulled inside the work area. */
export function stripBounds(normal: Rectangle, workArea: Rectangle, maximized: boolean): Rectangle {
  const height = maximized ? workArea.height : normal.height
  return fitInto({ ...normal, width: STRIP_WIDTH, height }, workArea)
}
