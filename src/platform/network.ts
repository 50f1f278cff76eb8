import { onDevPanelMessage } from './devPanel'
import { isNativeApp } from './platform'

/**
 * Calls `changed` whenever the device goes online or offline; on phones, also when the connection changes otherwise,
 * such as from Wi-Fi to mobile data.
 */
export async function onNetworkChange(changed: (online: boolean) => void): Promise<void> {
  onDevPanelMessage('network', ({ online }) => changed(online))
  if (isNativeApp) {
    const { Network } = await import('@capacitor/network')
    let current = await Network.getStatus()
    Network.addListener('networkStatusChange', (status) => {
      // Android also reports changes that keep all connections, such as of the signal's strength.
      const isSame = status.connected === current.connected && status.connectionType === current.connectionType
      current = status
      if (!isSame)
        changed(status.connected)
    })
    return
  }
  window.addEventListener('online', () => changed(true))
  window.addEventListener('offline', () => changed(false))
}
