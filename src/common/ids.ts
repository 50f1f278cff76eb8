export type Id = number | string

/** Whether two ids are equal; the number 5 and the text "5" are the same id. A missing id equals none. */
export function sameId(one: Id | null | undefined, other: Id | null | undefined): boolean {
  if (one === null || one === undefined || other === null || other === undefined)
    return false
  return String(one) === String(other)
}

/** Returns 32 random hexadecimal digits, unique enough for file names and idempotency keys. */
export function createRandomId(): string {
  return Array.from(crypto.getRandomValues(new Uint8Array(16)), byte => byte.toString(16).padStart(2, '0')).join('')
}
