import { Device } from '@capacitor/device'
import { isNativeApp } from './platform'

/** Returns the id by which the push service knows this installation, or '' in browsers. */
export async function getPushClientId(): Promise<string> {
  return isNativeApp ? (await Device.getId()).identifier : ''
}
