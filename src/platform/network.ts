import { onPanel } from './panel'
import { onPhone } from './shell'

let online = globalThis.navigator?.onLine ?? true

export const isOnline = (): boolean => online

/** Tells every change of the connection. */
export async function followNetwork(changed: (online: boolean) => void): Promise<void> {
  const tell = (now: boolean) => {
    online = now
    changed(now)
  }
  onPanel('network', message => tell(message.online))
  if (onPhone) {
    const { Network } = await import('@capacitor/network')
    Network.addListener('networkStatusChange', ({ connected }) => tell(connected))
    return
  }
  window.addEventListener('online', () => tell(true))
  window.addEventListener('offline', () => tell(false))
}
