import type { SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { emitAppEvent } from '@/frame/appEvents'
import { ACTION } from '@/wire/packets'
import { currentRoom } from './currentRoom'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** An anchor followed by the user has started or ended a broadcast. */
    FollowliveBroadcastList: void
  }
}

/**
 * Handles live room packets from the message channel: news about followed anchors, and events of the current room.
 * Nothing is stored.
 */
export function liveMsg(packet: SocketPacket): void {
  if (sameId(packet.action, ACTION.liveFollowed))
    emitAppEvent('FollowliveBroadcastList')
  else
    currentRoom.value?.receive(packet)
}
