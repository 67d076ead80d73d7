import { type KeyboardEvent, type PointerEvent, useRef } from 'react'

const MIN = 116
const MAX = 440
const STEP = 16

interface ResizeSeamProps {
  label: string
  height: number
  onChange: (height: number) => void
}

/**
 * The upper edge of its parent, which it makes taller or lower. While it is dragged only the parent’s own style changes,
 * so that nothing is drawn again for it.
 */
export function ResizeSeam({ label, height, onChange }: ResizeSeamProps) {
  const drag = useRef<{ from: number; height: number; latest: number } | null>(null)

  function onKeyDown(event: KeyboardEvent) {
    const steps: Record<string, number> = { ArrowUp: STEP, ArrowDown: -STEP }
    const step = steps[event.key]
    if (!step) return
    event.preventDefault()
    onChange(bounded(height + step))
  }

  function onPointerMove({ clientY, currentTarget }: PointerEvent<HTMLElement>) {
    if (!drag.current) return
    const latest = bounded(drag.current.height + drag.current.from - clientY)
    drag.current.latest = latest
    currentTarget.setAttribute('aria-valuenow', String(latest))
    if (currentTarget.parentElement) currentTarget.parentElement.style.blockSize = `${latest}px`
  }

  function end() {
    if (drag.current) onChange(drag.current.latest)
    drag.current = null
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
      onPointerDown={event => {
        event.currentTarget.setPointerCapture(event.pointerId)
        drag.current = { from: event.clientY, height, latest: height }
      }}
      onPointerMove={onPointerMove}
      onPointerUp={end}
      onPointerCancel={end}
      onLostPointerCapture={end}
    />
  )
}

function bounded(height: number): number {
  return Math.min(MAX, Math.max(MIN, height))
}
