import type { RoomMedia } from '../engine/media'
import type { LiveSessionContext } from './context'
import type { RoomEntrance } from '@/wire/roomEngine'
import { computed, watch, watchEffect } from 'vue'
import { siteinfo } from '@/config/siteinfo'
import { useSpeakingParticipants } from '@/features/media/speaking'
import { useUser } from '@/store/user'
import { ROOM_TYPE } from '@/wire/live'
import { createVideoFilePlayback } from '../engine/videoFilePlayback'
import { playSoundTracks } from './playSoundTracks'

/** How long the anchor's picture may take to arrive before the anchor is shown as away */
const PICTURE_TIMEOUT_MS = 6000

interface ServerAccess {
  signal: (to: number, signal: unknown) => void
  renewTicket: () => Promise<string>
}

/**
 * Creates the part of a live session for sound and picture: `open` connects to them, plays the sound and puts the
 * anchor's picture into the state.
 */
export function createRoomMedia(context: LiveSessionContext, server: ServerAccess) {
  const { id, me, isAnchor, state, devices, scope } = context
  let media: RoomMedia | undefined

  /** Keeps the state up to date: the anchor's video, and whether the anchor is away. */
  function trackAnchorPicture({ participants }: RoomMedia, isVoice: boolean): void {
    watchEffect(() => {
      const { media: own } = devices
      const anchor = participants.get(id)
      const shownDevices = isAnchor ? own : anchor?.devices
      state.isScreen = !!shownDevices?.isSharing
      state.isMirrored = isAnchor && own.facing === 'user' && !own.isSharing
      state.picture = isVoice ? undefined : isAnchor ? own.picture : shownDevices?.isCameraOn || shownDevices?.isSharing ? anchor?.picture : undefined
    })
    const isThere = computed(() => {
      const anchor = participants.get(id)
      return isAnchor || (anchor?.link === 'connected' && (isVoice || !anchor.devices || anchor.devices.isCameraOn || anchor.devices.isSharing))
    })
    let hasBeenThere = false
    watch(isThere, (there) => {
      if (there)
        state.isAnchorAway = false
      else
        context.after(hasBeenThere ? 0 : PICTURE_TIMEOUT_MS, () => state.isAnchorAway = !isThere.value)
      hasBeenThere ||= there
    }, { immediate: true })
  }

  /** Plays the room's sound, also while other pages cover the room, but not during a call. Detects who is speaking. */
  function playSound({ participants }: RoomMedia): void {
    const user = useUser()
    const inCall = () => user.onLine && !devices.holdsCallSlot
    playSoundTracks(() => inCall() ? [] : [...participants].flatMap(([userId, { sound }]) => sound && userId !== me.id ? [sound] : []))
    state.speaking = useSpeakingParticipants(() => new Map([
      ...[...participants].map(([userId, { sound }]) => [userId, sound] as const),
      [me.id, state.ownMicrophone === 'open' ? devices.media.sound : undefined] as const,
    ]))
  }

  async function connect({ ticket, film }: RoomEntrance): Promise<RoomMedia | undefined> {
    if (film)
      return createVideoFilePlayback(film, id)
    const open = siteinfo.livekit_host ? (await import('../engine/mediaServer')).openMediaServerConnection : (await import('../engine/peerConnections')).openPeerConnections
    return context.isOpen() ? open({ roomId: id, me: me.id, own: devices.media, hasPicture: state.info?.type === ROOM_TYPE.video, ticket, ...server }) : undefined
  }

  return {
    async open(entrance: RoomEntrance): Promise<void> {
      const opened = await connect(entrance)
      if (!opened || !context.isOpen())
        return opened?.close()
      media = opened
      scope.run(() => {
        watch(() => state.seats, taken => opened.setSeated([id, ...taken.map(({ userId }) => userId)]), { immediate: true })
        trackAnchorPicture(opened, state.info?.type === ROOM_TYPE.voice)
        playSound(opened)
      })
    },
    receiveSignal: (from: number, signal: unknown) => media?.receiveSignal(from, signal),
    removeUser: (userId: number) => media?.removeUser(userId),
    close() {
      media?.close()
      state.picture = undefined
      state.speaking = new Set()
    },
  }
}

export type SessionMedia = ReturnType<typeof createRoomMedia>
