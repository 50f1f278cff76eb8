import { isNativeApp } from './platform'

/** Whether the device can make phone calls */
export const canCall = (): boolean => isNativeApp || /Android|iPhone|iPad/.test(navigator.userAgent)

/** Opens the phone's dialler with a number. */
export function dial(number: string): void {
  location.href = `tel:${number}`
}
