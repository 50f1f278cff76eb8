/** Whether the first list contains all elements of the second. */
export function get_A_B_list<T>(all: readonly T[], some: readonly T[]): boolean {
  return some.every(item => all.includes(item))
}

/**
 * Groups the items of a list by their value for a key: integer values first, in ascending order, then others in order
 * of appearance.
 */
export function arrayTwoToThree<T extends object>(list: readonly T[], key: keyof T): T[][] {
  const groups: Record<string, T[]> = Object.create(null)
  for (const item of list)
    (groups[String(item[key])] ??= []).push(item)
  return Object.values(groups)
}
