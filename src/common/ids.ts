export type Id = number | string

/** Servers, addresses and the local database write one id as a number or as a text. */
export function sameId(one: Id | null | undefined, other: Id | null | undefined): boolean {
  if (one === null || one === undefined || other === null || other === undefined)
    return false
  return String(one) === String(other)
}
