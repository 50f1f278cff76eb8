import { onDevPanelMessage } from './devPanel'
import { isNativeApp } from './platform'

/** Calls `changed` whenever the device goes online or offline. */
export async function onNetworkChange(changed: (online: boolean) => void): Promise<void> {
  onDevPanelMessage('network', ({ online }) => changed(online))
  if (isNativeApp) {
    const { Network } = await import('@capacitor/network')
    Network.addListener('networkStatusChange', ({ connected }) => changed(connected))
    return
  }
  window.addEventListener('online', () => changed(true))
  window.addEventListener('offline', () => changed(false))
}
