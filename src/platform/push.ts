import { Device } from '@capacitor/device'
import { isNativeApp } from './platform'

/** The push service's id of this installation; empty if there is none */
export async function getPushClientId(): Promise<string> {
  return isNativeApp ? (await Device.getId()).identifier : ''
}
