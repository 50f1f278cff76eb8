/*
 * Connects a visit to the room's pictures and sounds and keeps the shown state in step with them.
 * `open` picks a film, a media server or a mesh from the entrance and the configuration, then
 * starts the effects for seats, picture and sound in the visit's scope. Signals and departures go
 * to the opened media, and `close` shuts it and empties what was shown.
 */
import type { RoomMedia } from '../engine/media'
import type { Visit } from './visit'
import type { RoomEntrance } from '@/wire/roomEngine'
import { computed, watch, watchEffect } from 'vue'
import { siteinfo } from '@/config/siteinfo'
import { useSpeaking } from '@/features/media/speaking'
import { useUser } from '@/store/user'
import { ROOM } from '@/wire/live'
import { openFilm } from '../engine/film'
import { playTracks } from './sounds'

/** So long a picture may take to come before its anchor counts as away. */
const PATIENCE_MS = 6000

interface Ways {
  signal: (to: number, signal: unknown) => void
  renewTicket: () => Promise<string>
}

/** What is seen and heard in a room */
export function mediaIn(visit: Visit, ways: Ways) {
  const { id, me, isAnchor, state, devices, scope } = visit
  let media: RoomMedia | undefined

  /** The anchor's picture, and whether there is one */
  function showAnchor({ heard }: RoomMedia, isVoice: boolean): void {
    watchEffect(() => {
      const { media: own } = devices
      const anchor = heard.get(id)
      const shown = isAnchor ? own : anchor?.devices
      state.isScreen = !!shown?.isSharing
      state.isMirrored = isAnchor && own.facing === 'user' && !own.isSharing
      // A voice room shows no picture, the anchor sees his own, and a guest sees the anchor's
      // while camera or screen is on.
      state.picture = isVoice ? undefined : isAnchor ? own.picture : shown?.isCameraOn || shown?.isSharing ? anchor?.picture : undefined
    })
    const isThere = computed(() => {
      const anchor = heard.get(id)
      return isAnchor || (anchor?.link === 'connected' && (isVoice || !anchor.devices || anchor.devices.isCameraOn || anchor.devices.isSharing))
    })
    // Before the first picture the anchor gets the full patience; once he has been there, a loss
    // is checked without that wait. Either way `isThere` is read again when the time is up, so one
    // who has come back doesn't count as away.
    let hasBeenThere = false
    watch(isThere, (there) => {
      if (there)
        state.isAnchorAway = false
      else
        visit.after(hasBeenThere ? 0 : PATIENCE_MS, () => state.isAnchorAway = !isThere.value)
      hasBeenThere ||= there
    }, { immediate: true })
  }

  /** Sound goes on whatever page is open, but not into a call. */
  function play({ heard }: RoomMedia): void {
    const user = useUser()
    // The anchor and whoever sits keep hearing the room during a call; a guest whose seat is
    // merely 'asked' hears nothing.
    const inCall = () => user.onLine && !isAnchor && state.ownSeat !== 'taken'
    playTracks(() => inCall() ? [] : [...heard].flatMap(([userId, { sound }]) => sound && userId !== me.id ? [sound] : []))
    // The user's own entry comes last and so replaces one under the same id; without an open
    // microphone it has no sound.
    state.loud = useSpeaking(() => new Map([
      ...[...heard].map(([userId, { sound }]) => [userId, sound] as const),
      [me.id, state.ownMicrophone === 'open' ? devices.media.sound : undefined] as const,
    ]))
  }

  async function connect({ ticket, film }: RoomEntrance): Promise<RoomMedia | undefined> {
    if (film)
      return openFilm(film, id)
    // Loads just the engine that is needed. Loading takes time, so the visit is checked again
    // before anything is opened.
    const open = siteinfo.livekit_host ? (await import('../engine/mediaServer')).openMediaServer : (await import('../engine/mesh')).openMesh
    return visit.isOpen() ? open({ roomId: id, me: me.id, own: devices.media, hasPicture: state.info?.type === ROOM.video, ticket, ...ways }) : undefined
  }

  return {
    async open(entrance: RoomEntrance): Promise<void> {
      const opened = await connect(entrance)
      // The visit may have ended during the connecting. `close` knows only `media`, which isn't
      // set yet, so the late connection is closed here.
      if (!opened || !visit.isOpen())
        return opened?.close()
      media = opened
      // After an await no scope is active: without this the watchers would outlive the visit.
      scope.run(() => {
        // `state.seats` leaves the anchor out, so he is put in front: guests 5 and 7 in room 1
        // give 1, 5, 7.
        watch(() => state.seats, taken => opened.seat([id, ...taken.map(({ userId }) => userId)]), { immediate: true })
        showAnchor(opened, state.info?.type === ROOM.voice)
        play(opened)
      })
    },
    take: (from: number, signal: unknown) => media?.take(from, signal),
    gone: (userId: number) => media?.gone(userId),
    close() {
      media?.close()
      state.picture = undefined
      state.loud = new Set()
    },
  }
}

export type Seen = ReturnType<typeof mediaIn>
