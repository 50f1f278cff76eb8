import { isNativeApp } from './platform'

export const canMakePhoneCalls = (): boolean => isNativeApp || /Android|iPhone|iPad/.test(navigator.userAgent)

/** Opens the phone's dialler with a number. The user still has to start the call. */
export function openDialler(number: string): void {
  location.href = `tel:${number}`
}
