import type { SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { raise } from '@/frame/news'
import { ACTION } from '@/wire/packets'
import { present } from './present'

declare module '@/frame/news' {
  interface News {
    /** An anchor whom the user follows has begun or ended a broadcast. */
    FollowliveBroadcastList: void
  }
}

/** Takes the packets of live rooms. They are for the room that is open, and leave nothing behind. */
export function liveMsg(packet: SocketPacket): void {
  if (sameId(packet.action, ACTION.liveFollowed))
    raise('FollowliveBroadcastList')
  else
    present.value?.hear(packet)
}
