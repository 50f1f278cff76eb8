export type Id = number | string

/** Servers, addresses and the local database write one id as a number or as a text. */
export function sameId(one: Id | null | undefined, other: Id | null | undefined): boolean {
  if (one === null || one === undefined || other === null || other === undefined)
    return false
  return String(one) === String(other)
}

/** A name that nothing else has, made on this device */
export function uniqueName(): string {
  return Array.from(crypto.getRandomValues(new Uint8Array(16)), byte => byte.toString(16).padStart(2, '0')).join('')
}
