import type { Room, RoomEnd, RoomState } from '../room'
import type { SocketPacket } from '@/wire/packet'
import type { EngineHeard, RoomPresenceMessage } from '@/wire/roomEngine'
import { getCurrentInstance, onScopeDispose, watchEffect } from 'vue'
import { enterRoom } from '@/api/roomEngine'
import { onNews } from '@/frame/news'
import { toast } from '@/frame/overlays'
import { getAvatar } from '@/store/avatars'
import { ROOM_BEAT_MS } from '@/wire/roomEngine'
import { LiveDevices } from '../devices'
import { endBroadcast } from '../ending'
import { openRoomLine } from '../engine/line'
import { gifts, loadGifts } from '../gifts'
import { doorOf } from './door'
import { givingIn } from './giving'
import { orderIn } from './order'
import { seatsIn } from './seats'
import { mediaIn } from './seen'
import { talkIn } from './talk'
import { beginVisit } from './visit'

export interface StayOptions {
  /** A super user whom nobody sees */
  isHidden?: boolean
  /** What the anchor has opened before going on air */
  devices?: LiveDevices
}

export interface Stay extends Omit<Room, 'quit' | 'devices'> {
  devices: LiveDevices
  hear: (packet: SocketPacket) => void
  /** The anchor is about to end the room: from now on nobody sees or hears him, however long the server takes. */
  hush: () => void
  /** Ends the stay, and with it everything that it has opened. */
  end: (end: RoomEnd) => void
}

/** Goes into a room. Whatever becomes of it, `state` tells. */
export function stayIn(id: number, { isHidden, devices = new LiveDevices() }: StayOptions = {}): Stay {
  const visit = beginVisit(id, devices, end)
  const { me, isAnchor, state, scope, moments, isOpen } = visit
  const knock = async () => (await enterRoom(id, isHidden)).data

  const { talk, seats, giving, order, seen } = scope.run(() => {
    const talk = talkIn(visit)
    watchEffect(() => state.canSendDanmaku = talk.mayCryOut())
    return { talk, seen: mediaIn(visit, { signal, renewTicket: async () => (await knock()).ticket }), seats: seatsIn(visit, talk), giving: givingIn(visit, talk), order: orderIn(visit, talk) }
  })!
  const door = doorOf(visit, { seats, giving, order, seen, knock, closed })

  const name = me.name || '匿名用户'
  const whoIAm = () => ({ roomId: String(id), name, grade: gifts.account?.grade ?? 0, isHiding: isHidden === undefined ? undefined : String(Number(isHidden)) })

  const line = openRoomLine({
    heard: heard => heard.roomId === id && isOpen() && hear(heard),
    bound() {
      if (isOpen() && !isAnchor)
        sayPresence({ type: 1, data: { ...whoIAm(), avatar: getAvatar(me.id) } })
      // After a break the server may know another state of the room.
      door.comeBack()
    },
  })
  function signal(to: number, signal: unknown): void {
    line.say({ say: 'signal', roomId: id, to, signal })
  }
  function sayPresence(presence: RoomPresenceMessage): void {
    line.say(presence)
  }
  visit.every(ROOM_BEAT_MS, () => sayPresence({ type: 3, data: { roomId: String(id), type: isAnchor ? 1 : 0, imGrade: gifts.account?.grade ?? 0, userName: name } }))
  // Who came and went is told on the messaging channel: what that has missed is asked for.
  const stopListening = [
    onNews('channelStands', door.comeBack),
    onNews('eachOther', uid => uid === id && giving.updateFollowing()),
  ]

  let isEnding = false
  function end(how: RoomEnd): void {
    if (!isOpen())
      return
    if (!isAnchor)
      sayPresence({ type: 2, data: whoIAm() })
    // An anchor who only goes away would leave an empty room on air.
    else if (how.by === 'user' && !isEnding)
      endBroadcast(state.info?.roomCode, true).catch(error => console.debug('end', error))
    state.end = how
    state.phase = how.by === 'user' || how.by === 'elsewhere' || how.by === 'anchor' ? 'left' : 'ended'
    stopListening.forEach(stop => stop())
    devices.close()
    scope.stop()
    seen.close()
    line.close()
  }

  function hush(): void {
    isEnding = true
    scope.stop()
    devices.close()
    state.picture = undefined
  }

  /** Somebody else has ended the anchor's room. The figures are there all the same. */
  async function closed(): Promise<void> {
    if (isEnding)
      return
    toast('您的直播已被结束')
    hush()
    const figures = await endBroadcast(state.info?.roomCode, true).catch(() => undefined)
    end({ by: 'anchor', figures })
  }

  function hear(heard: EngineHeard): void {
    switch (heard.hear) {
      case 'text':
        return talk.hear(heard.from, heard.number, heard.text)
      case 'signal':
        return seen.take(heard.from, heard.signal)
      case 'gone':
        return seen.gone(heard.id)
      case 'dismissed':
        return isAnchor ? void closed() : end({ by: 'dismissed' })
      case 'kickedOut':
        toast('您被踢出直播间')
        return end({ by: 'kickedOut' })
      case 'elsewhere':
        toast('您已在其他设备进入该直播间')
        return end({ by: 'elsewhere' })
      default:
        seats.hear(heard)
    }
  }

  loadGifts(true)
  door.enter()

  return {
    id,
    isAnchor,
    state: state as RoomState,
    devices,
    on(name, listener) {
      moments.on(name, listener as never)
      const stop = () => moments.off(name, listener as never)
      if (getCurrentInstance())
        onScopeDispose(stop)
      return stop
    },
    hear: packet => isOpen() && giving.hear(packet),
    hush,
    end,
    clearScreen: talk.clearScreen,
    say: talk.say,
    ...seats.work,
    ...giving.work,
    ...order.work,
    leave: () => end({ by: 'user' }),
  }
}
