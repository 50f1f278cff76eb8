import type { LiveClientMessage, LiveServerMessage } from '@/wire/roomEngine'
import { siteinfo } from '@/config/siteinfo'
import { emitAppEvent, onAppEvent } from '@/frame/appEvents'
import { ImSocketClient } from '@/messaging/connection/client'
import { useUser } from '@/store/user'

export interface RoomEngineListener {
  received: (message: LiveServerMessage) => void
  /**
   * Called each time the connection opens. After an interruption the server may have forgotten that the user was in the
   * room.
   */
  connected: () => void
}

/**
 * Opens this device's connection to the live room server for one live session: reports the user's presence and receives
 * the room's events. Sound and picture have their own connections.
 */
export function openLiveRoomSocket({ received, connected }: RoomEngineListener): { send: (message: LiveClientMessage) => void, close: () => void } {
  const { token } = useUser()
  const url = `${siteinfo.baseUrl.replace(/^http/, 'ws')}/live`
  const client = new ImSocketClient({ url, token, onBound: connected, onRefused: () => emitAppEvent('tokenRefused', token) })
  client.on('*', packet => 'hear' in packet && received(packet as unknown as LiveServerMessage))
  const subscriptions = [onAppEvent('networkBack', () => client.reconnect()), onAppEvent('appShow', () => client.reconnectIfLost())]
  return {
    send: message => client.send(message),
    close() {
      subscriptions.forEach(stop => stop())
      // Closes a moment later, so that the last message is still sent.
      setTimeout(() => client.close(), 0)
    },
  }
}
