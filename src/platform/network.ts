import { onPanel } from './panel'
import { onPhone } from './shell'

/** Tells every change of the connection. */
export async function followNetwork(changed: (online: boolean) => void): Promise<void> {
  onPanel('network', ({ online }) => changed(online))
  if (onPhone) {
    const { Network } = await import('@capacitor/network')
    Network.addListener('networkStatusChange', ({ connected }) => changed(connected))
    return
  }
  window.addEventListener('online', () => changed(true))
  window.addEventListener('offline', () => changed(false))
}
