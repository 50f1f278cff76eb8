import type { Room, RoomEnd, RoomState } from '../room'
import type { SocketPacket } from '@/wire/packet'
import type { LiveServerMessage, RoomPresenceMessage } from '@/wire/roomEngine'
import { getCurrentInstance, onScopeDispose, watchEffect } from 'vue'
import { enterRoom } from '@/api/roomEngine'
import { onAppEvent } from '@/frame/appEvents'
import { toast } from '@/frame/overlays'
import { getAvatar } from '@/store/avatars'
import { LIVE_ROOM_HEARTBEAT_MS, ROOM_PRESENCE } from '@/wire/roomEngine'
import { LiveDevices } from '../devices'
import { endBroadcastOnServer } from '../endBroadcastOnServer'
import { openLiveRoomSocket } from '../engine/connection'
import { gifts, loadGiftsAndAccount } from '../gifts'
import { createAudienceAndGifts } from './audience'
import { createRoomChat } from './chat'
import { createLiveSessionContext } from './context'
import { createRoomJoiner } from './entry'
import { createModeration } from './moderation'
import { createRoomMedia } from './roomMedia'
import { createRoomSeats } from './seats'
import { createRoomSettings } from './settings'

export interface LiveSessionOptions {
  /** Watches without being listed among the viewers; for super users only */
  isHidden?: boolean
  /** Devices that the anchor has opened before starting the broadcast, with their call slot */
  devices?: LiveDevices
}

export interface LiveSession extends Omit<Room, 'leaveAndNavigate' | 'devices'> {
  devices: LiveDevices
  receive: (packet: SocketPacket) => void
  /** Opens the microphone of an anchor who continues a running broadcast. */
  openMicrophone: () => Promise<void>
  /** Stops sending sound and picture at once, before the server has confirmed the end of the anchor's room. */
  stopPublishing: () => void
  /** Ends the live session and releases everything it uses. */
  end: (end: RoomEnd) => void
}

/** Joins a live room. Returns at once; `state` shows whether and how it succeeds. */
export function joinLiveRoom(id: number, { isHidden, devices = new LiveDevices() }: LiveSessionOptions = {}): LiveSession {
  const context = createLiveSessionContext(id, devices, end)
  const { me, isAnchor, state, scope, effects, isOpen } = context
  const requestEntry = async () => (await enterRoom(id, isHidden)).data

  const { chat, seats, audience, moderation, settings, media } = scope.run(() => {
    const chat = createRoomChat(context)
    watchEffect(() => state.canSendDanmaku = chat.canSendDanmaku())
    return { chat, media: createRoomMedia(context, { signal, renewTicket: async () => (await requestEntry()).ticket }), seats: createRoomSeats(context, chat), audience: createAudienceAndGifts(context, chat), moderation: createModeration(context, chat), settings: createRoomSettings(context, chat) }
  })!
  const entry = createRoomJoiner(context, { seats, audience, settings, media, requestEntry, onClosed })

  const name = me.name || '匿名用户'
  const ownPresence = () => ({ roomId: String(id), name, grade: gifts.account?.grade ?? 0, isHiding: isHidden === undefined ? undefined : String(Number(isHidden)) })

  const connection = openLiveRoomSocket({
    received: message => message.roomId === id && isOpen() && receive(message),
    connected() {
      if (isOpen() && !isAnchor)
        sendPresence({ type: ROOM_PRESENCE.entered, data: { ...ownPresence(), avatar: getAvatar(me.id) } })
      // Rejoins after a lost connection, because the room may have changed meanwhile.
      entry.rejoin()
    },
  })
  function signal(to: number, signal: unknown): void {
    connection.send({ say: 'signal', roomId: id, to, signal })
  }
  function sendPresence(presence: RoomPresenceMessage): void {
    connection.send(presence)
  }
  context.every(LIVE_ROOM_HEARTBEAT_MS, () => sendPresence({ type: ROOM_PRESENCE.heartbeat, data: { roomId: String(id), type: isAnchor ? 1 : 0, imGrade: gifts.account?.grade ?? 0, userName: name } }))
  // The message channel reports who joins and leaves: after its connection was lost, gets the current state.
  const stopListening = [
    onAppEvent('channelConnected', entry.rejoin),
    onAppEvent('eachOther', uid => uid === id && audience.updateFollowing()),
  ]

  let isEnding = false
  function end(reason: RoomEnd): void {
    if (!isOpen())
      return
    if (!isAnchor)
      sendPresence({ type: ROOM_PRESENCE.left, data: ownPresence() })
    // An anchor who leaves or can't enter must also end the room: otherwise it would stay live without its anchor.
    else if (reason.by !== 'elsewhere' && !isEnding)
      endBroadcastOnServer(state.info?.roomCode, true).catch(error => console.debug('end', error))
    state.end = reason
    state.phase = reason.by === 'user' || reason.by === 'elsewhere' || reason.by === 'anchor' ? 'left' : 'ended'
    stopListening.forEach(stop => stop())
    devices.close()
    scope.stop()
    media.close()
    connection.close()
  }

  function stopPublishing(): void {
    isEnding = true
    scope.stop()
    devices.close()
    state.picture = undefined
  }

  /**
   * Ends the anchor's live session after the server or a super user has ended the room. Its statistics are available
   * all the same.
   */
  async function onClosed(): Promise<void> {
    if (isEnding)
      return
    toast('您的直播已被结束')
    stopPublishing()
    const figures = await endBroadcastOnServer(state.info?.roomCode, true).catch(() => undefined)
    end({ by: 'anchor', figures })
  }

  function receive(message: LiveServerMessage): void {
    switch (message.hear) {
      case 'text':
        return chat.receive(message.from, message.number, message.text)
      case 'signal':
        return media.receiveSignal(message.from, message.signal)
      case 'gone':
        return media.removeUser(message.id)
      case 'dismissed':
        return isAnchor ? void onClosed() : end({ by: 'dismissed' })
      case 'kickedOut':
        toast('您被踢出直播间')
        return end({ by: 'kickedOut' })
      case 'elsewhere':
        toast('您已在其他设备进入该直播间')
        return end({ by: 'elsewhere' })
      default:
        seats.receive(message)
    }
  }

  loadGiftsAndAccount(true)
  entry.enter()

  return {
    id,
    isAnchor,
    state: state as RoomState,
    devices,
    on(name, listener) {
      effects.on(name, listener as never)
      const stop = () => effects.off(name, listener as never)
      if (getCurrentInstance())
        onScopeDispose(stop)
      return stop
    },
    receive: packet => isOpen() && audience.receive(packet),
    openMicrophone: seats.openMicrophone,
    stopPublishing,
    end,
    clearScreen: chat.clearScreen,
    sendMessage: chat.sendMessage,
    ...seats.work,
    ...audience.work,
    ...moderation,
    ...settings.work,
    leave: () => end({ by: 'user' }),
  }
}
