import type { RemoteParticipant } from 'livekit-client'
import type { Heard, OpenMedia } from './media'
import { Room, RoomEvent, Track } from 'livekit-client'
import { effectScope, shallowReactive, watch } from 'vue'
import { turns } from '@/common/flow/turns'
import { siteinfo } from '@/config/siteinfo'

const { Microphone, Camera, ScreenShare } = Track.Source
const AGAIN_MS = 3000

type Seen = { -readonly [Name in keyof Heard]: Heard[Name] }

/** Rooms with thousands of listeners go through a media server. Its ticket says whether the user may be heard, so a seat taken or left needs a new one. */
export const openMediaServer: OpenMedia = ({ me, own, ticket, renewTicket }) => {
  const seen = new Map<number, Seen>()
  const heard = shallowReactive(new Map<number, Heard>())
  const inTurn = turns()
  let seated = new Set<number>()
  let room: Room | undefined
  let isClosed = false
  let again: ReturnType<typeof setTimeout>

  function look(participant: RemoteParticipant) {
    const id = Number(participant.identity)
    const state = seen.get(id) ?? shallowReactive<Seen>({ link: 'connected' })
    seen.set(id, state)
    const { isMicrophoneEnabled: isMicrophoneOn, isCameraEnabled: isCameraOn, isScreenShareEnabled: isSharing } = participant
    state.devices = { isMicrophoneOn, isCameraOn, isSharing }
    state.sound = participant.getTrackPublication(Microphone)?.track?.mediaStreamTrack
    state.picture = participant.getTrackPublication(isSharing ? ScreenShare : Camera)?.track
    show()
  }

  function show() {
    for (const id of heard.keys()) {
      if (!seated.has(id) || !seen.has(id))
        heard.delete(id)
    }
    seen.forEach((state, id) => seated.has(id) && heard.set(id, state))
  }

  function later() {
    clearTimeout(again)
    again = setTimeout(() => !isClosed && renew(), AGAIN_MS)
  }

  async function connect(ticket: string) {
    const next = new Room({ adaptiveStream: true, dynacast: true, publishDefaults: { simulcast: true } })
    const scope = effectScope(true)
    const publishing = turns()
    next
      .on(RoomEvent.ParticipantConnected, look)
      .on(RoomEvent.ParticipantDisconnected, ({ identity }) => {
        seen.delete(Number(identity))
        show()
      })
      .on(RoomEvent.TrackSubscribed, (_track, _publication, participant) => look(participant))
      .on(RoomEvent.TrackUnsubscribed, (_track, _publication, participant) => look(participant))
      .on(RoomEvent.TrackMuted, (_, participant) => Number(participant.identity) !== me && look(participant as RemoteParticipant))
      .on(RoomEvent.TrackUnmuted, (_, participant) => Number(participant.identity) !== me && look(participant as RemoteParticipant))
      .on(RoomEvent.Disconnected, () => {
        scope.stop()
        if (room === next)
          later()
      })
    await next.connect(siteinfo.livekit_host, ticket)
    if (isClosed)
      return void next.disconnect(false)
    const former = room
    room = next
    former?.disconnect(false)
    next.remoteParticipants.forEach(look)
    if (!seated.has(me))
      return

    const publish = (source: Track.Source, track: MediaStreamTrack | undefined, former?: MediaStreamTrack) => publishing(async () => {
      if (former)
        await next.localParticipant.unpublishTrack(former, false)
      if (track?.readyState === 'live')
        await next.localParticipant.publishTrack(track, { source })
    }).catch(error => console.error('publish', source, error))
    scope.run(() => {
      watch(() => own.sound, (track, former) => publish(Microphone, track, former), { immediate: true })
      watch(() => own.picture, (track, former) => publish(own.isSharing ? ScreenShare : Camera, track, former), { immediate: true })
      watch(() => own.isMicrophoneOn && !own.isSilenced, on => publishing(async () => {
        const publication = next.localParticipant.getTrackPublication(Microphone)
        await (on ? publication?.unmute() : publication?.mute())
      }).catch(error => console.error('mute', error)))
    })
  }

  function renew() {
    inTurn(async () => {
      if (!isClosed)
        await connect(await renewTicket())
    }).catch((error) => {
      console.debug('media server', error)
      later()
    })
  }

  inTurn(() => connect(ticket)).catch(later)

  return {
    heard,
    seat(userIds) {
      const wasSeated = seated.has(me)
      seated = new Set(userIds)
      show()
      if (room && wasSeated !== seated.has(me))
        renew()
    },
    take() {},
    gone() {},
    close() {
      isClosed = true
      clearTimeout(again)
      room?.disconnect(false)
      heard.clear()
    },
  }
}
