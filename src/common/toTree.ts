export type Branch<Item> = Item & {
  /** 1 at the top */
  level: number
  children: Branch<Item>[]
}

/** Hangs each item below the one that it names as its parent; those whose parent isn't in the list stand at the top. */
export function toTree<Item extends object>(items: Item[], idKey: keyof Item, parentKey: keyof Item): Branch<Item>[] {
  const ids = new Set<unknown>(items.map(item => item[idKey]))
  const grow = (level: number, belongs: (parent: unknown) => boolean): Branch<Item>[] => items
    .filter(item => belongs(item[parentKey]))
    .map(item => ({ ...item, level, children: grow(level + 1, parent => parent === item[idKey]) }))
  return grow(1, parent => !ids.has(parent))
}
