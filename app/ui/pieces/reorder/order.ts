/** The list with the item at the place of the target. The very same list when nothing moves. */
export function moveItem<Item>(list: Item[], item: Item, target: Item): Item[] {
  const to = list.indexOf(target)
  if (to < 0 || !list.includes(item) || item === target) return list
  return list.filter(other => other !== item).toSpliced(to, 0, item)
}

export function sameOrder(first: readonly unknown[], second: readonly unknown[]): boolean {
  return first.length === second.length && first.every((item, index) => item === second[index])
}

/** Whether both have the same items, in whatever order. */
export function sameItems<Item>(first: readonly Item[], second: readonly Item[]): boolean {
  return first.length === second.length && first.every(item => second.includes(item))
}
