/** Whether every element of the second list is in the first. */
export function get_A_B_list<T>(all: readonly T[], some: readonly T[]): boolean {
  return some.every(item => all.includes(item))
}

/** Groups a list by the value under a key: whole numbers rising, others in the order in which they first occur. */
export function arrayTwoToThree<T extends object>(list: readonly T[], key: keyof T): T[][] {
  const groups: Record<string, T[]> = Object.create(null)
  for (const item of list)
    (groups[String(item[key])] ??= []).push(item)
  return Object.values(groups)
}
