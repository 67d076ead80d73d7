// Where the rows of a reorderable list stand, and how they get to their new places.

export type ItemId = string | number

const SLIDE = 'reorder-slide'

export function rowOf(list: Element | null, id: ItemId | undefined): HTMLElement | undefined {
  const rows = [...(list?.children ?? [])] as HTMLElement[]
  return rows.find(row => row.dataset.reorderId === String(id))
}

export function gripOf(list: Element | null, id: ItemId): HTMLElement | null | undefined {
  return rowOf(list, id)?.querySelector<HTMLElement>('.drag-grip')
}

/** The place of a row below the top of its list, whatever slides or is lifted at the moment. */
export function offsetOf(list: HTMLElement, row: HTMLElement): number {
  return row.offsetParent === list ? row.offsetTop : row.offsetTop - list.offsetTop
}

/** Where every row but the moving one is seen now. */
export function topsExcept(list: Element | null, id: ItemId): Map<Element, number> {
  return topsOf(...[...(list?.children ?? [])].filter(row => row !== rowOf(list, id)))
}

export function topsOf(...rows: (Element | undefined)[]): Map<Element, number> {
  return new Map(rows.filter(row => row !== undefined).map(row => [row, row.getBoundingClientRect().top]))
}

export function stopSlide(row: Element | undefined) {
  for (const animation of row?.getAnimations() ?? []) if (animation.id === SLIDE) animation.cancel()
}

/** Lets rows that stand somewhere else now glide there from where they were seen. */
export function slideFrom(list: HTMLElement, tops: Map<Element, number>) {
  const duration = Number(getComputedStyle(list).getPropertyValue('--run-order-displacement-ms'))
  for (const row of tops.keys()) stopSlide(row)
  const moves = [...tops].map(([row, top]) => ({ row, by: top - row.getBoundingClientRect().top }))
  for (const { row, by } of moves) {
    if (by === 0 || !duration || !row.isConnected) continue
    const glide = [{ transform: `translateY(${by}px)` }, { transform: 'none' }]
    row.animate(glide, { id: SLIDE, duration, easing: 'cubic-bezier(0.22, 1, 0.36, 1)' })
  }
}
