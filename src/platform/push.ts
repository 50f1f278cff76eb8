import { Device } from '@capacitor/device'
import { isNativeApp } from './platform'

/** Returns the phone's own id, because the app has no push service yet; '' in browsers. */
export async function getPushClientId(): Promise<string> {
  return isNativeApp ? (await Device.getId()).identifier : ''
}
