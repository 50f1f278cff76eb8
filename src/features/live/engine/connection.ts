import type { LiveClientMessage, LiveServerMessage } from '@/wire/roomEngine'
import { siteinfo } from '@/config/siteinfo'
import { emitAppEvent, onAppEvent } from '@/frame/appEvents'
import { ImSocketClient } from '@/messaging/connection/client'
import { useUser } from '@/store/user'

export interface RoomEngineListener {
  received: (heard: LiveServerMessage) => void
  /**
   * The connection is open, for the first time or again. After a break the server may have forgotten that the user was
   * in the room.
   */
  connected: () => void
}

/**
 * Opens this device's connection to the live room server for one live session: reports the user's presence and receives
 * the room's events.
 */
export function connectToRoomEngine({ received: heard, connected: bound }: RoomEngineListener): { send: (said: LiveClientMessage) => void, close: () => void } {
  const { token } = useUser()
  const url = `${siteinfo.baseUrl.replace(/^http/, 'ws')}/live`
  const client = new ImSocketClient({ url, token, onBound: bound, onRefused: () => emitAppEvent('tokenRefused', token) })
  client.on('*', packet => 'hear' in packet && heard(packet as unknown as LiveServerMessage))
  const unfollow = [onAppEvent('networkBack', () => client.reconnect()), onAppEvent('appShow', () => client.checkNow())]
  return {
    send: said => client.send(said),
    close() {
      unfollow.forEach(stop => stop())
      // Closes a moment later, so that the last message is still sent.
      setTimeout(() => client.close(), 0)
    },
  }
}
