import type { EngineHeard, EngineSaid } from '@/wire/roomEngine'
import { siteinfo } from '@/config/siteinfo'
import { onNews, raise } from '@/frame/news'
import { ImSocketClient } from '@/messaging/line/client'
import { useUser } from '@/store/user'

export interface RoomLineListener {
  heard: (heard: EngineHeard) => void
  /** It stands, for the first time or again: the server may have forgotten everything. */
  bound: () => void
}

/** The line of this device to the rooms, for one stay: its presence, and what the room engine tells. */
export function openRoomLine({ heard, bound }: RoomLineListener): { say: (said: EngineSaid) => void, close: () => void } {
  const { token } = useUser()
  const url = `${siteinfo.baseUrl.replace(/^http/, 'ws')}/live`
  const client = new ImSocketClient({ url, token, bound, refused: () => raise('tokenRefused', token) })
  client.on('*', packet => 'hear' in packet && heard(packet as unknown as EngineHeard))
  const unfollow = [onNews('networkBack', () => client.reopen()), onNews('appShow', () => client.wake())]
  return {
    say: said => client.say(said),
    close() {
      unfollow.forEach(stop => stop())
      // The last word still has to get through.
      setTimeout(() => client.close(), 0)
    },
  }
}
