import { onPhone } from './shell'

/** Phones and their browsers have a dialler; a computer has none. */
export const canCall = (): boolean => onPhone || /Android|iPhone|iPad/.test(navigator.userAgent)

/** Opens the dialler with the number; the user places the call. */
export function dial(number: string): void {
  location.href = `tel:${number}`
}
