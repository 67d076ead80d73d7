import { type UIEvent, useState } from 'react'

const STEP = 100

/** Of thousands of rows the first are drawn, and more whenever their end comes near. For a list that scrolls itself. */
export function useGrowing<Item>(items: Item[]) {
  const [count, setCount] = useState(STEP)
  return {
    drawn: items.length > count ? items.slice(0, count) : items,
    onScroll({ currentTarget: { scrollTop, clientHeight, scrollHeight } }: UIEvent) {
      if (scrollTop + 2 * clientHeight > scrollHeight) setCount(Math.min(items.length, count) + STEP)
    },
  }
}
