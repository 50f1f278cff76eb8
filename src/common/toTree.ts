export type TreeNode<Item> = Item & {
  /** Depth in the tree; 1 for a root */
  level: number
  children: TreeNode<Item>[]
}

/** Builds a tree from items with a parent id. Items whose parent is missing become roots. */
export function toTree<Item extends object>(items: Item[], idKey: keyof Item, parentKey: keyof Item): TreeNode<Item>[] {
  const ids = new Set<unknown>(items.map(item => item[idKey]))
  const buildBranches = (level: number, isChildOf: (parent: unknown) => boolean): TreeNode<Item>[] => items
    .filter(item => isChildOf(item[parentKey]))
    .map(item => ({ ...item, level, children: buildBranches(level + 1, parent => parent === item[idKey]) }))
  return buildBranches(1, parent => !ids.has(parent))
}
