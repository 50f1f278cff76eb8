export type Id = number | string

/** Compares ids, which may be numbers or strings. */
export function sameId(one: Id | null | undefined, other: Id | null | undefined): boolean {
  if (one === null || one === undefined || other === null || other === undefined)
    return false
  return String(one) === String(other)
}

/** Creates a random unique name. */
export function uniqueName(): string {
  return Array.from(crypto.getRandomValues(new Uint8Array(16)), byte => byte.toString(16).padStart(2, '0')).join('')
}
