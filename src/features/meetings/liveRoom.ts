import type { RemoteParticipant } from 'livekit-client'
import type { EnterRoom, RoomPerson } from './room'
import type { RoomNews } from '@/wire/meetingRoom'
import { DisconnectReason, Room, RoomEvent, Track } from 'livekit-client'
import { effectScope, shallowReactive, watch } from 'vue'
import { turns } from '@/common/flow/turns'
import { readJson } from '@/common/json'
import { siteinfo } from '@/config/siteinfo'

const { Microphone, Camera, ScreenShare } = Track.Source

type Seen = { -readonly [Name in keyof RoomPerson['state']]: RoomPerson['state'][Name] }

/** The room on a media server */
export const enterLive: EnterRoom = async ({ token, own }, listener) => {
  const room = new Room({ adaptiveStream: true, dynacast: true, publishDefaults: { simulcast: true } })
  const people = new Map<string, Seen>()
  const scope = effectScope(true)
  const inTurn = turns()
  let isIn = false
  let isOver = false

  function look(participant: RemoteParticipant) {
    const seen = people.get(participant.identity)
    if (!seen)
      return
    const { isMicrophoneEnabled: isMicrophoneOn, isCameraEnabled: isCameraOn, isScreenShareEnabled: isSharing } = participant
    seen.devices = { isMicrophoneOn, isCameraOn, isSharing }
    seen.sound = participant.getTrackPublication(Microphone)?.track?.mediaStreamTrack
    seen.picture = participant.getTrackPublication(isSharing ? ScreenShare : Camera)?.track
  }

  function meet(participant: RemoteParticipant) {
    const state = shallowReactive<Seen>({})
    people.set(participant.identity, state)
    look(participant)
    listener.joined({ id: Number(participant.identity), name: participant.name ?? '', state })
  }

  room
    .on(RoomEvent.ParticipantConnected, meet)
    .on(RoomEvent.ParticipantDisconnected, ({ identity }) => {
      people.delete(identity)
      listener.left(Number(identity))
    })
    .on(RoomEvent.TrackSubscribed, (_track, _publication, participant) => look(participant))
    .on(RoomEvent.TrackUnsubscribed, (_track, _publication, participant) => look(participant))
    .on(RoomEvent.TrackMuted, (_, participant) => look(participant as RemoteParticipant))
    .on(RoomEvent.TrackUnmuted, (_, participant) => look(participant as RemoteParticipant))
    .on(RoomEvent.RoomMetadataChanged, listener.metadata)
    .on(RoomEvent.DataReceived, (bytes, participant, _kind, _topic, _encryption, identity) => {
      // Only the server speaks for others. What a participant sends by himself could say anything.
      const news = participant || identity ? undefined : readJson<RoomNews>(new TextDecoder().decode(bytes))
      if (news)
        listener.news(news)
    })
    .on(RoomEvent.Disconnected, (reason) => {
      scope.stop()
      if (!isIn || isOver)
        return
      isOver = true
      if (reason === DisconnectReason.DUPLICATE_IDENTITY)
        listener.taken()
      else
        listener.lost()
    })

  /** Puts one track of the own devices in the place of another. */
  const publish = (source: Track.Source, track: MediaStreamTrack | undefined, former: MediaStreamTrack | undefined) => inTurn(async () => {
    if (former)
      await room.localParticipant.unpublishTrack(former, false)
    if (track?.readyState === 'live')
      await room.localParticipant.publishTrack(track, { source })
  }).catch(error => console.error('publish', source, error))

  await room.prepareConnection(siteinfo.livekit_host, token)
  await room.connect(siteinfo.livekit_host, token)
  isIn = true
  if (room.metadata)
    listener.metadata(room.metadata)
  room.remoteParticipants.forEach(meet)

  scope.run(() => {
    watch(() => own.sound, (track, former) => publish(Microphone, track, former), { immediate: true })
    watch(() => own.picture, (track, former) => publish(own.isSharing ? ScreenShare : Camera, track, former), { immediate: true })
    watch(() => own.isMicrophoneOn && !own.isSilenced, on => inTurn(async () => {
      const publication = room.localParticipant.getTrackPublication(Microphone)
      await (on ? publication?.unmute() : publication?.mute())
    }).catch(error => console.error('mute', error)))
  })

  return {
    leave() {
      isOver = true
      scope.stop()
      room.disconnect(false).catch(error => console.debug('room', error))
    },
  }
}
