import { Device } from '@capacitor/device'
import { onPhone } from './shell'

/** What the push service calls this installation; empty where there is none. */
export async function pushClientId(): Promise<string> {
  return onPhone ? (await Device.getId()).identifier : ''
}
