import { type KeyboardEvent, type PointerEvent, useRef } from 'react'

const MIN = 116
const MAX = 440
const STEP = 16

interface ResizeSeamProps {
  label: string
  height: number
  onChange: (height: number) => void
}

interface Drag {
  from: number
  height: number
  latest: number
  /** The parent’s size as the window drew it */
  drawn: string
}

/**
 * The upper edge of its parent, which it makes taller or lower. While it is dragged only the parent’s own style changes,
 * so that nothing is drawn again for it.
 */
export function ResizeSeam({ label, height, onChange }: ResizeSeamProps) {
  const drag = useRef<Drag | null>(null)

  function onKeyDown(event: KeyboardEvent) {
    const steps: Record<string, number> = { ArrowUp: STEP, ArrowDown: -STEP }
    const step = steps[event.key]
    if (!step) return
    event.preventDefault()
    onChange(bounded(height + step))
  }

  function onPointerDown({ clientY, currentTarget, pointerId }: PointerEvent<HTMLElement>) {
    currentTarget.setPointerCapture(pointerId)
    drag.current = { from: clientY, height, latest: height, drawn: currentTarget.parentElement?.style.blockSize ?? '' }
  }

  function onPointerMove({ clientY, currentTarget }: PointerEvent<HTMLElement>) {
    if (!drag.current) return
    const latest = bounded(drag.current.height + drag.current.from - clientY)
    drag.current.latest = latest
    currentTarget.setAttribute('aria-valuenow', String(latest))
    resize(currentTarget.parentElement, `${latest}px`)
  }

  /** From here on the window decides again, which draws only what it changes. */
  function end({ currentTarget }: PointerEvent<HTMLElement>) {
    if (!drag.current) return
    const { drawn, latest } = drag.current
    drag.current = null
    resize(currentTarget.parentElement, drawn)
    onChange(latest)
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a line cannot be moved
    <div
      className="resize-seam"
      role="separator"
      aria-orientation="horizontal"
      aria-label={label}
      aria-valuemin={MIN}
      aria-valuemax={MAX}
      aria-valuenow={height}
      tabIndex={0}
      onKeyDown={onKeyDown}
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onPointerUp={end}
      onPointerCancel={end}
      onLostPointerCapture={end}
    />
  )
}

function resize(strip: HTMLElement | null, blockSize: string): void {
  if (strip) strip.style.blockSize = blockSize
}

function bounded(height: number): number {
  return Math.min(MAX, Math.max(MIN, height))
}
