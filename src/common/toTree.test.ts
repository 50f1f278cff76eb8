/*
 * Checks the nesting, levels and sibling order of a built tree.
 */
import type { TreeNode } from './toTree'
import { expect, it } from 'vitest'
import { toTree } from './toTree'

it('builds a tree from items in any order', () => {
  // Neither 0 nor 99 is an id here, so items 1 and 5 become roots.
  const items = [{ id: 3, pid: 2 }, { id: 1, pid: 0 }, { id: 2, pid: 1 }, { id: 4, pid: 1 }, { id: 5, pid: 99 }]
  const outline = (branches: TreeNode<{ id: number }>[]): string => branches.map(branch => `${branch.id}@${branch.level}(${outline(branch.children)})`).join('')
  expect(outline(toTree(items, 'id', 'pid'))).toBe('1@1(2@2(3@3())4@2())5@1()')
})
